import { localized } from '../intl';
import type { MenuItem } from '../platform/context-menu';
import type { OutlineItem } from './outline-item';

/** What owners call their entries. */
const KIND_TEXTS = ['Folder', 'Label'];

interface Gestures {
  readonly startEditing: () => void;
  readonly startCreatingChild: () => void;
}

/** What the person can do with an entry; empty when that is nothing. */
export function menuOfItem(item: OutlineItem, gestures: Gestures): MenuItem[] {
  const { contextMenuLabel: label = item.name } = item;
  const shownLabel = KIND_TEXTS.includes(label) ? localized(label) : label;
  const entry = (isOffered: unknown, text: string, click: () => void) =>
    isOffered ? [{ label: text, click }] : [];
  return [
    ...entry(item.onEdited, `${localized('Rename')} ${shownLabel}`, gestures.startEditing),
    ...entry(item.onDelete, `${localized('Delete')} ${shownLabel}`, () => item.onDelete!(item)),
    ...entry(
      item.onCreateChild,
      isLabel(label) ? localized('New Sublabel...') : localized('New Subfolder...'),
      gestures.startCreatingChild,
    ),
    ...entry(item.onExport, localized('Export folder as .eml files...'), () =>
      item.onExport!(item),
    ),
    ...entry(item.onExportMbox, localized('Export folder as .mbox file...'), () =>
      item.onExportMbox!(item),
    ),
  ];
}

export function isLabel(text: string | undefined): boolean {
  return text?.toLowerCase() === 'label';
}
