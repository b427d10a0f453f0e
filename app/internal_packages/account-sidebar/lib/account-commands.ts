import { Actions, MenuHelpers, Platform, localized, type Account } from 'quenby-exports';

type MenuItem = (typeof AppEnv.menu.template)[number];
type Accounts = readonly Account[];

/** The keys from 1 to 9; the first stands for all accounts. */
const MOST_ACCOUNT_COMMANDS = 8;
const MENU_PLACE = 'account-shortcuts-separator';

let commands: ReturnType<typeof AppEnv.commands.add> | undefined;

/** Lets the person change between accounts by keyboard and in the Window menu. */
export function register(accounts: Accounts, sidebarAccountIds: readonly string[]): void {
  registerCommands(accounts);
  registerMenuItems(accounts, sidebarAccountIds);
}

/** In place of those for the accounts of before. */
export function registerCommands(accounts: Accounts): void {
  commands?.dispose();
  const handlers: Record<string, () => void> = {
    'window:select-account-0': () => _focusAccounts(accounts),
  };
  for (const [index, account] of accounts.slice(0, MOST_ACCOUNT_COMMANDS).entries()) {
    handlers[`window:select-account-${index + 1}`] = () => _focusAccounts([account]);
  }
  commands = AppEnv.commands.add(document.body, handlers);
}

export function registerMenuItems(accounts: Accounts, sidebarAccountIds: readonly string[]): void {
  const { menu } = AppEnv;
  const title = localized('Window');
  const windowMenu = menu.template.find(item => MenuHelpers.normalizeLabel(item.label) === title);
  const submenu = windowMenu?.submenu?.filter(item => !item.account) ?? [];
  const index = submenu.findIndex(({ id }) => id === MENU_PLACE);
  if (index <= 0) return;
  windowMenu!.submenu = submenu.toSpliced(
    index + 1,
    0,
    ...menuTemplate(accounts, sidebarAccountIds),
  );
  menu.update();
}

/** All accounts together, when there are several, and each alone. */
export function menuTemplate(
  accounts: Accounts,
  sidebarAccountIds: readonly string[],
  { clickHandlers = false } = {},
): MenuItem[] {
  const choices = accounts.length > 1 ? [accounts, ...accounts] : accounts;
  return choices.map((choice, index) =>
    menuItem(choice, index, {
      isSelected: _isSelected(choice, sidebarAccountIds),
      clickHandlers,
    }),
  );
}

export function menuItem(
  accountOrAccounts: Account | Accounts,
  index: number,
  { isSelected, clickHandlers }: { readonly isSelected: boolean; readonly clickHandlers: boolean },
): MenuItem {
  const accounts = [accountOrAccounts].flat() as Account[];
  const isAll = Array.isArray(accountOrAccounts);
  // Browsers change their tabs with these keys.
  const hasKey = index <= MOST_ACCOUNT_COMMANDS && !Platform.isBrowser();
  return {
    label: isAll ? localized('All Accounts') : accounts[0]!.label,
    command: `window:select-account-${index}`,
    account: true,
    ...(isSelected && { type: 'checkbox' as const, checked: true }),
    ...(clickHandlers && {
      click: () => _focusAccounts(accounts),
      ...(hasKey && { accelerator: `CmdOrCtrl+${index + 1}` }),
    }),
  };
}

/** Follows the accounts that the sidebar shows, not the open mailbox. */
export function _isSelected(
  accountOrAccounts: Account | Accounts,
  sidebarAccountIds: readonly string[],
): boolean {
  const isAll = Array.isArray(accountOrAccounts);
  if (isAll || sidebarAccountIds.length > 1) return isAll && sidebarAccountIds.length > 1;
  return (accountOrAccounts as Account).id === sidebarAccountIds[0];
}

export function _focusAccounts(accounts: Accounts): void {
  Actions.focusDefaultMailboxPerspectiveForAccounts(accounts);
  if (!AppEnv.isVisible()) AppEnv.show();
}
