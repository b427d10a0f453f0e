import type { Category } from 'quenby-exports';
import { forCategories, type SidebarItem } from './sidebar-item';

/** Folders below those whose names theirs begin with. Servers do not list every level. */
export function treeOfCategories(categories: readonly Category[]): SidebarItem[] {
  const items: SidebarItem[] = [];
  const known = new Map<string, SidebarItem>();
  for (const category of categories) {
    const { displayName } = category;
    const key = displayName.replace(/[./\\]/g, '/');
    const parentKey = nearestKnown(key, known);
    if (parentKey === undefined) {
      const item = forCategories([category]);
      items.push(item);
      known.set(key, item);
    } else {
      const item = forCategories([category], { name: displayName.slice(parentKey.length + 1) });
      known.get(parentKey)!.children.push(item);
      known.set(key, item);
    }
  }
  return items;
}

function nearestKnown(key: string, known: ReadonlyMap<string, unknown>): string | undefined {
  for (let end = key.lastIndexOf('/'); end !== -1; end = key.lastIndexOf('/', end - 1)) {
    const parent = key.slice(0, end);
    if (known.has(parent)) return parent;
    if (end === 0) break;
  }
  return undefined;
}
