import { DOMUtils } from 'quenby-exports';
import { rowHeight, type NarrowLayout } from './row-shape';
import type { ThreadListItem } from './thread-list-item';

/** Sizes that themes can set. The style sheet uses the same numbers. */
const sizeOf = (name: string, usual: number) => DOMUtils.getWorkspaceCssNumberProperty(name, usual);

/** In a narrow window most of the room is for the message: mail is up to 600 pixels wide. */
const USUAL_WIDTH = 'clamp(300px, 100vw / var(--zoom, 1) - 1040px, 440px)';

export const columnLimits = () => ({
  minWidth: sizeOf('thread-list-min-width', 220),
  maxWidth: sizeOf('thread-list-max-width', 3000),
  width: USUAL_WIDTH,
});

export const narrowStyleWidth = () => sizeOf('thread-list-narrow-style-width', 540);

export const wideRowHeight = () => sizeOf('thread-list-item-height-wide', 36);

interface NarrowRows {
  readonly layout: NarrowLayout;
  readonly heightOf: (item: ThreadListItem) => number;
}

let narrowRows: NarrowRows | undefined;

/** The same function as long as the sizes stay: lists measure their rows again for another one. */
export function currentNarrowRows(): NarrowRows {
  const layout: NarrowLayout = {
    base: sizeOf('thread-list-item-height-narrow', 76),
    subRow: sizeOf('thread-list-sub-row-height', 58),
    groupHeader: sizeOf('thread-list-group-header-height', 30),
    chipRow: sizeOf('thread-list-chip-row-height', 30),
    eventBlock: sizeOf('thread-list-event-block-height', 60),
  };
  const names = Object.keys(layout) as (keyof NarrowLayout)[];
  if (!narrowRows || names.some(name => narrowRows!.layout[name] !== layout[name])) {
    narrowRows = { layout, heightOf: item => rowHeight(item, layout) };
  }
  return narrowRows;
}
