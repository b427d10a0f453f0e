import type { FileFilter } from '../../../app/src/platform/dialog-options';
import { systemLanguage } from '../../../app/src/platform/system-language';
import type { FolderEntry } from '../dialog-channels';

export type Column = 'name' | 'size' | 'modifiedAt';

export interface EntryOrder {
  readonly column: Column;
  readonly isDescending: boolean;
}

export interface EntryChoice {
  readonly order: EntryOrder;
  readonly showsHidden: boolean;
  readonly showsFiles: boolean;
  readonly filter: FileFilter | undefined;
}

const names = new Intl.Collator(systemLanguage, { numeric: true, sensitivity: 'base' });

/** What the list shows of a folder: folders first, whatever the order. */
export function entriesToShow(
  entries: readonly FolderEntry[],
  { order, showsHidden, showsFiles, filter }: EntryChoice,
): readonly FolderEntry[] {
  const direction = order.isDescending ? -1 : 1;
  return entries
    .filter(entry => showsHidden || !entry.name.startsWith('.'))
    .filter(entry => entry.isFolder || (showsFiles && fits(entry.name, filter)))
    .sort((one, other) => {
      if (one.isFolder !== other.isFolder) return one.isFolder ? -1 : 1;
      const difference =
        order.column === 'name' ? 0 : Math.sign(one[order.column] - other[order.column]);
      return direction * (difference || names.compare(one.name, other.name));
    });
}

function fits(name: string, filter: FileFilter | undefined): boolean {
  if (!filter || filter.extensions.includes('*')) return true;
  const lower = name.toLowerCase();
  return filter.extensions.some(extension => lower.endsWith(`.${extension.toLowerCase()}`));
}

/** The name to save under: with the ending of the chosen kind when it has none. */
export function withExtension(name: string, filter: FileFilter | undefined): string {
  const extension = filter?.extensions[0];
  const hasOne = /.\.[^.]+$/.test(name);
  return hasOne || !extension || extension === '*' ? name : `${name}.${extension}`;
}
