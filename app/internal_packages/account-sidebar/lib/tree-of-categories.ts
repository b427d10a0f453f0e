import { CategoryStore, type Category } from 'quenby-exports';
import { detectFolderSeparator } from './folder-actions';
import { forCategories, forMissingLevel, type SidebarItem } from './sidebar-item';

/** The folders of one account, each below the one whose name theirs begins with. */
export function treeOfCategories(categories: readonly Category[]): SidebarItem[] {
  const items: SidebarItem[] = [];
  const known = new Map<string, SidebarItem>();
  /** Adds what `make` gives for the name that is left below the nearest level. */
  const add = (fullName: string, make: (name: string | undefined) => SidebarItem) => {
    const key = keyOf(fullName);
    const parentKey = nearestKnown(key, known);
    const parent = parentKey === undefined ? undefined : known.get(parentKey);
    const item = make(parent && fullName.slice(parentKey!.length + 1));
    (parent?.children ?? items).push(item);
    known.set(key, item);
  };

  const levels = new MissingLevels(categories[0]?.accountId);
  for (const category of categories) {
    const { displayName, accountId } = category;
    for (const level of levels.above(displayName)) {
      if (known.has(keyOf(level))) continue;
      add(level, (name = level) => forMissingLevel(`${accountId}/${level}`, name, category));
    }
    add(displayName, name => forCategories([category], name === undefined ? {} : { name }));
  }
  return items;
}

/** Servers do not list every level: some hold no mail, and remain when a folder above others is deleted. */
class MissingLevels {
  private readonly separator: string;
  private readonly existing: ReadonlySet<string>;

  constructor(accountId = '') {
    // Any other sign may belong to a name, such as "Dr. Weber".
    this.separator = detectFolderSeparator(accountId);
    this.existing = new Set(
      CategoryStore.categories(accountId).map(({ displayName }) => keyOf(displayName)),
    );
  }

  /** Those above a folder that are no folders themselves, from the top. */
  above(fullName: string): string[] {
    const names = fullName.split(this.separator);
    return names
      .slice(1)
      .map((_, index) => names.slice(0, index + 1).join(this.separator))
      .filter(level => level !== '' && !this.existing.has(keyOf(level)));
  }
}

const keyOf = (fullName: string) => fullName.replace(/[./\\]/g, '/');

function nearestKnown(key: string, known: ReadonlyMap<string, unknown>): string | undefined {
  for (let end = key.lastIndexOf('/'); end !== -1; end = key.lastIndexOf('/', end - 1)) {
    const parent = key.slice(0, end);
    if (known.has(parent)) return parent;
    if (end === 0) break;
  }
  return undefined;
}
