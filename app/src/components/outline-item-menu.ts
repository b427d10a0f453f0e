import { localized } from '../intl';
import type { MenuItem } from '../platform/context-menu';
import type { OutlineItem } from './outline-item';

interface Gestures {
  readonly startEditing: () => void;
  readonly startCreatingChild: () => void;
}

/** What the person can do with an entry; empty when that is nothing. */
export function menuOfItem(item: OutlineItem, gestures: Gestures): MenuItem[] {
  const { contextMenuLabel: label = item.name } = item;
  const entry = (isOffered: unknown, text: string, click: () => void) =>
    isOffered ? [{ label: text, click }] : [];
  return [
    ...entry(item.onEdited, renaming(label), gestures.startEditing),
    ...entry(item.onDelete, deleting(label), () => item.onDelete!(item)),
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

// Whole texts for folders and labels, since many languages put the noun first or bend it.
function renaming(label: string): string {
  if (label === 'Folder') return localized('Rename Folder');
  return label === 'Label' ? localized('Rename Label') : localized('Rename “%@”', label);
}

function deleting(label: string): string {
  if (label === 'Folder') return localized('Delete Folder');
  return label === 'Label' ? localized('Delete Label') : localized('Delete “%@”', label);
}

export function isLabel(text: string | undefined): boolean {
  return text?.toLowerCase() === 'label';
}
