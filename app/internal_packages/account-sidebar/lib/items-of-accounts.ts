import { _nameStyleForGroup } from 'quenby-component-kit';
import type { Account, AccountGroup } from 'quenby-exports';
import type { SidebarItem, SidebarItemOptions } from './sidebar-item';

/** The entry for one account or for several; null when none of them has such a mailbox. */
export type ItemFor = (
  accounts: readonly Account[],
  options: SidebarItemOptions,
) => SidebarItem | null;

/** What stands below the mailbox of all accounts: the same for each. */
export function childrenByAccount(accounts: readonly Account[], itemFor: ItemFor): SidebarItem[] {
  return accounts.flatMap(account => itemFor([account], { name: account.label }) ?? []);
}

/** The groups that the person has made, with their accounts below them, and then the other accounts. */
export function childrenByGroup(
  accounts: readonly Account[],
  groups: readonly AccountGroup[],
  itemFor: ItemFor,
): SidebarItem[] {
  const membersOf = ({ accountIds }: AccountGroup) =>
    accounts.filter(({ id }) => accountIds.includes(id));
  const grouped = new Set(groups.flatMap(membersOf));
  const groupItems = groups.flatMap(group => {
    const members = membersOf(group);
    const children = childrenByAccount(members, itemFor);
    if (children.length === 0) return [];
    const nameStyle = _nameStyleForGroup(group);
    return itemFor(members, { name: group.name, children, ...(nameStyle && { nameStyle }) }) ?? [];
  });
  const others = accounts.filter(account => !grouped.has(account));
  return [...groupItems, ...childrenByAccount(others, itemFor)];
}
