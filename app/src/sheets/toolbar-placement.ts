import { windowBridge } from '../platform/window-bridge';

/** The height of the toolbars that the window has heard of. */
let reportedHeight = 0;

/** Puts each column's toolbar right above the column, as it stands in its sheet at the moment. */
export function placeAboveColumns(container: HTMLElement, depth: number): void {
  const sheet = document.querySelectorAll('[data-role="Sheet"]')[depth];
  const columnNumbered = (index: string) =>
    sheet?.querySelector<HTMLElement>(`:scope > [data-column="${index}"]`);
  const toolbars = [...container.querySelectorAll<HTMLElement>(':scope > [data-column]')];
  // All measured before any is moved, or the browser would lay out the page again for each.
  const height = container.closest<HTMLElement>('.sheet-toolbar')?.offsetHeight ?? reportedHeight;
  const places = toolbars.map(toolbar => placeOf(columnNumbered(toolbar.dataset.column!)));
  toolbars.forEach((toolbar, index) => Object.assign(toolbar.style, places[index]));
  if (height === reportedHeight) return;
  reportedHeight = height;
  windowBridge.setSheetOffset(height);
}

const placeOf = (column: HTMLElement | null | undefined) =>
  column
    ? { display: 'block', left: `${column.offsetLeft}px`, width: `${column.offsetWidth}px` }
    : { display: 'none' };
