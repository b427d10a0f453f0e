import { Categories } from '../../global/quenby-observables';
import { QuenbyStore } from '../../global/quenby-store';
import type { Account } from '../models/account';
import { Category } from '../models/category';
import { Label } from '../models/label';
import { AccountStore } from './account-store';

type AccountOrId = Account | string;
type MaybeAccount = AccountOrId | null | undefined;

/** What one account has. A category can be standard and hidden at once. */
class AccountCategories {
  readonly all = new Map<string, Category>();
  readonly standard: Category[] = [];
  readonly user: Category[] = [];
  readonly hidden: Category[] = [];
}

const SHOW_IMPORTANT = 'core.workspace.showImportant';

/** The folders and labels of all accounts, in the order of their names. */
class CategoryStoreClass extends QuenbyStore {
  private list: readonly Category[] | null = null;
  private byAccount: ReadonlyMap<string, AccountCategories> = new Map();
  private waiting: (() => void)[] = [];

  constructor() {
    super();
    AppEnv.config.onDidChange(SHOW_IMPORTANT, () => {
      if (this.list) this.replace(this.list);
    });
    Categories.forAllAccounts()
      .sort()
      .subscribe(categories => this.replace(categories));
  }

  /** Before that, nobody can say what an account lacks. */
  areFoldersKnown(): boolean {
    return this.list !== null;
  }

  /** Does it at once, or a moment after the window has opened: until then, mail has nowhere to go. */
  onceFoldersAreKnown(act: () => void): void {
    if (this.list) act();
    else this.waiting.push(act);
  }

  byId(accountOrId: AccountOrId, categoryId: string): Category | undefined {
    return this.of(accountOrId)?.all.get(categoryId);
  }

  /** Those of the account; of all accounts when none is given. */
  categories(accountOrId?: MaybeAccount): Category[] {
    const accounts = accountOrId ? [this.of(accountOrId)] : [...this.byAccount.values()];
    return accounts.flatMap(account => [...(account?.all.values() ?? [])]);
  }

  /** In the order in which the roles are shown. */
  standardCategories(accountOrId: AccountOrId): readonly Category[] {
    return this.of(accountOrId)?.standard ?? [];
  }

  hiddenCategories(accountOrId: AccountOrId): readonly Category[] {
    return this.of(accountOrId)?.hidden ?? [];
  }

  userCategories(accountOrId: AccountOrId): readonly Category[] {
    return this.of(accountOrId)?.user ?? [];
  }

  getCategoryByRole(accountOrId: MaybeAccount, role: string): Category | null {
    if (!accountOrId) return null;
    if (!Category.StandardRoles.includes(role)) {
      throw new Error(`'${role}' is not a standard category`);
    }
    return this.standardCategories(accountOrId).find(category => category.role === role) ?? null;
  }

  /** Account by account; roles that an account has no category for are left out. */
  getCategoriesWithRoles(
    accountsOrIds: AccountOrId | readonly AccountOrId[],
    ...roles: readonly string[]
  ): Category[] {
    return [accountsOrIds]
      .flat()
      .flatMap(account => roles.flatMap(role => this.getCategoryByRole(account, role) ?? []));
  }

  getInboxCategory(accountOrId: MaybeAccount): Category | null {
    return this.getCategoryByRole(accountOrId, 'inbox');
  }

  getTrashCategory(accountOrId: MaybeAccount): Category | null {
    return this.getCategoryByRole(accountOrId, 'trash');
  }

  getSpamCategory(accountOrId: MaybeAccount): Category | null {
    return this.getCategoryByRole(accountOrId, 'spam');
  }

  getAllMailCategory(accountOrId: MaybeAccount): Category | null {
    return this.ofKnownAccount(accountOrId, 'all');
  }

  /** Where archived mail goes. */
  getArchiveCategory(accountOrId: MaybeAccount): Category | null {
    return this.ofKnownAccount(accountOrId, 'archive') ?? this.getAllMailCategory(accountOrId);
  }

  /** None where important mail has a folder of the server's instead: nobody can mark a conversation with that. */
  getImportantLabel(accountOrId: AccountOrId): Label | null {
    const category = this.getCategoryByRole(accountOrId, 'important');
    return category instanceof Label ? category : null;
  }

  private ofKnownAccount(accountOrId: MaybeAccount, role: string): Category | null {
    const isKnown = accountOrId && AccountStore.accountForId(idOf(accountOrId));
    return isKnown ? this.getCategoryByRole(accountOrId, role) : null;
  }

  private of(accountOrId: AccountOrId): AccountCategories | undefined {
    if (!accountOrId) throw new Error('You must pass an Account or Account Id');
    return this.byAccount.get(idOf(accountOrId));
  }

  private replace(list: readonly Category[]): void {
    // None are found also when the database could not be read: that is tried again.
    this.list = list.length > 0 ? list : null;
    this.byAccount = sortedOut(list, AppEnv.config.get(SHOW_IMPORTANT) === true);
    this.trigger();
    if (this.list) for (const act of this.waiting.splice(0)) act();
  }
}

function idOf(accountOrId: AccountOrId): string {
  return typeof accountOrId === 'string' ? accountOrId : accountOrId.id;
}

/** Runs for every change of any folder, and the sync engine notes its progress on folders. */
function sortedOut(list: readonly Category[], showsImportant: boolean) {
  const byAccount = new Map<string, AccountCategories>();
  for (const category of list) {
    let account = byAccount.get(category.accountId);
    if (!account) byAccount.set(category.accountId, (account = new AccountCategories()));
    account.all.set(category.id, category);
    const isStandard = category.isStandardCategory(showsImportant);
    const isHidden = category.isHiddenCategory();
    if (isStandard) account.standard.push(category);
    if (isHidden) account.hidden.push(category);
    if (!isStandard && !isHidden) account.user.push(category);
  }
  const rank = ({ role }: Category) => Category.StandardRoles.indexOf(role);
  for (const { standard } of byAccount.values()) standard.sort((a, b) => rank(a) - rank(b));
  return byAccount;
}

export const CategoryStore = new CategoryStoreClass();
