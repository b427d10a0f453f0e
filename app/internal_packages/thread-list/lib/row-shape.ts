import { Utils, type File, type Message } from 'quenby-exports';
import { isMessageRow, type ThreadListItem } from './thread-list-item';

/** What a row of the narrow list consists of, beside its three lines of text. */
export interface RowShape {
  readonly subRow: boolean;
  /** The date group that the row begins. */
  readonly groupLabel: string | null;
  /** The row is nothing but the heading of its closed group. */
  readonly groupCollapsed: boolean;
  readonly chips: readonly File[];
  /** How many more attachments there are. */
  readonly chipOverflow: number;
  readonly invite: File | null;
  readonly inviteMessage: Message | null;
}

/** The heights of the parts of narrow rows, in pixels. */
export interface NarrowLayout {
  readonly base: number;
  readonly subRow: number;
  readonly groupHeader: number;
  readonly chipRow: number;
  readonly eventBlock: number;
}

export const MAX_CHIPS = 1;

const EMPTY: RowShape = {
  subRow: false,
  groupLabel: null,
  groupCollapsed: false,
  chips: [],
  chipOverflow: 0,
  invite: null,
  inviteMessage: null,
};

export function rowShape(item: ThreadListItem | null | undefined): RowShape {
  if (!item) return EMPTY;
  if (isMessageRow(item)) return { ...EMPTY, subRow: true };
  const groupLabel = item.__dateGroupLabel ?? null;
  if (groupLabel !== null && item.__dateGroupCollapsed) {
    return { ...EMPTY, groupLabel, groupCollapsed: true };
  }
  const files = (item.__messages ?? []).flatMap(message =>
    message.files.map(file => ({ message, file })),
  );
  const invitation = files.find(({ file }) => isInvitation(file));
  const attachments = files
    .map(({ file }) => file)
    .filter(file => !isInvitation(file) && Utils.showIconForAttachments([file]));
  return {
    ...EMPTY,
    groupLabel,
    chips: attachments.slice(0, MAX_CHIPS),
    chipOverflow: Math.max(0, attachments.length - MAX_CHIPS),
    invite: invitation?.file ?? null,
    inviteMessage: invitation?.message ?? null,
  };
}

/** Known from the data alone, so that the list can place rows that it has not drawn. */
export function rowHeight(item: ThreadListItem, layout: NarrowLayout): number {
  const { subRow, groupLabel, groupCollapsed, chips, invite } = rowShape(item);
  if (groupCollapsed) return layout.groupHeader;
  if (subRow) return layout.subRow;
  const heading = groupLabel === null ? 0 : layout.groupHeader;
  const chipRow = chips.length > 0 ? layout.chipRow : 0;
  return layout.base + heading + (invite ? layout.eventBlock : chipRow);
}

function isInvitation({ filename, contentType }: File): boolean {
  return /\.(ics|vcs)$/i.test(filename ?? '') || contentType === 'text/calendar';
}
