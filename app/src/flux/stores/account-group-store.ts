import { QuenbyStore } from '../../global/quenby-store';
import { Actions } from '../actions';
import type { Account } from '../models/account';
import { generateTempId } from '../models/utils/temporary-ids';
import { AccountStore } from './account-store';

export interface AccountGroup {
  readonly id: string;
  /** No two groups have the same, whatever its capitals. */
  readonly name: string;
  /** No account is in two groups. */
  readonly accountIds: readonly string[];
  readonly color: string;
  /** "normal", "bold", "italic" or "bold-italic". */
  readonly displayStyle: string;
  /** Members that the person has on another computer, but not yet here. In lower case. */
  readonly memberEmails?: readonly string[];
}

type Change = Pick<AccountGroup, 'id'> & Partial<AccountGroup>;

const SETTING = 'accountGroups';

/**
 * Accounts that the person has put together under a name. The window in which that happens saves
 * the whole list in the settings, and the others read it again.
 */
class AccountGroupStoreClass extends QuenbyStore {
  private list: readonly AccountGroup[] = storedGroups();

  constructor() {
    super();
    this.listenTo(Actions.createAccountGroup, this.create);
    this.listenTo(Actions.updateAccountGroup, this.update);
    this.listenTo(Actions.deleteAccountGroup, ({ id }) =>
      this.save(this.list.filter(group => group.id !== id)),
    );
    this.listenTo(Actions.reorderAccountGroup, this.reorder);
    this.listenTo(AccountStore, this.followAccounts);
    AppEnv.config.onDidChange(SETTING, () => {
      const before = this.list;
      this.list = withKnownMembers(storedGroups(), AccountStore.accounts());
      if (!isSame(before, this.list)) this.trigger();
    });
  }

  groups(): readonly AccountGroup[] {
    return this.list;
  }

  groupForId(id: string): AccountGroup | undefined {
    return this.list.find(group => group.id === id);
  }

  private create({ name, accountIds }: Pick<AccountGroup, 'name' | 'accountIds'>): void {
    if (this.isNameTaken(name)) return;
    const group = { id: generateTempId(), name, color: '', displayStyle: 'normal' };
    this.save([
      ...without(this.list, accountIds),
      { ...group, accountIds: [...new Set(accountIds)] },
    ]);
  }

  private update({ id, name, accountIds, color, displayStyle }: Change): void {
    if (!this.groupForId(id)) return;
    const others = without(this.list, accountIds ?? []);
    this.save(
      this.list.map((group, index) => {
        if (group.id !== id) return others[index]!;
        return {
          ...group,
          name: name === undefined || this.isNameTaken(name, id) ? group.name : name,
          accountIds: accountIds ? [...new Set(accountIds)] : group.accountIds,
          color: color ?? group.color,
          displayStyle: displayStyle ?? group.displayStyle,
        };
      }),
    );
  }

  private reorder({ id, newIdx }: { id: string; newIdx: number }): void {
    const group = this.groupForId(id);
    if (group) this.save(this.list.filter(one => one !== group).toSpliced(newIdx, 0, group));
  }

  private isNameTaken(name: string, exceptId?: string): boolean {
    return this.list.some(
      group => group.id !== exceptId && group.name.toLowerCase() === name.toLowerCase(),
    );
  }

  private followAccounts(): void {
    const accounts = AccountStore.accounts();
    // They are still being read, or the last one has gone: the groups may be needed again.
    if (accounts.length === 0) return;
    const groups = withKnownMembers(this.list, accounts).map(group => ({
      ...group,
      accountIds: group.accountIds.filter(id => accounts.some(account => account.id === id)),
    }));
    if (!isSame(groups, this.list)) this.save(groups);
  }

  private save(groups: readonly AccountGroup[]): void {
    this.list = groups;
    AppEnv.config.set(SETTING, groups);
    this.trigger();
  }
}

export const AccountGroupStore = new AccountGroupStoreClass();

function storedGroups(): AccountGroup[] {
  const stored: readonly AccountGroup[] = AppEnv.config.get(SETTING) ?? [];
  const taken = new Set<string>();
  return stored.map(group => ({
    ...group,
    accountIds: (group.accountIds ?? []).filter(id => !taken.has(id) && taken.add(id)),
  }));
}

function without(groups: readonly AccountGroup[], accountIds: readonly string[]): AccountGroup[] {
  return groups.map(group => ({
    ...group,
    accountIds: group.accountIds.filter(id => !accountIds.includes(id)),
  }));
}

/** With the ids of members that were only known by their address until their account was added. */
function withKnownMembers(
  groups: readonly AccountGroup[],
  accounts: readonly Account[],
): AccountGroup[] {
  const ids = new Map(accounts.map(({ emailAddress, id }) => [emailAddress.toLowerCase(), id]));
  const taken = new Set(groups.flatMap(({ accountIds }) => accountIds));
  return groups.map(group => {
    if (!group.memberEmails?.length) return group;
    const found = group.memberEmails.flatMap(email => ids.get(email) ?? []);
    const added = found.filter(id => !taken.has(id) && taken.add(id));
    return {
      ...group,
      accountIds: [...group.accountIds, ...added],
      memberEmails: group.memberEmails.filter(email => !ids.has(email)),
    };
  });
}

function isSame(one: readonly AccountGroup[], other: readonly AccountGroup[]): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
