/*
 * Turns a table of ids, orders and page loaders into the tab items that `activate` registers.
 */
import { PreferencesUIStore, localized } from 'quenby-exports';
import type { ComponentType } from 'react';

/**
 * `as const` makes these texts a union type, so a row below with a misspelled id does not compile.
 */
const TAB_TEXTS = [
  'General',
  'Accounts',
  'Account Groups',
  'Appearance',
  'Shortcuts',
  'Mail Rules',
] as const;

/**
 * The order need not be whole: 2.5 lies between Accounts at 2 and Appearance at 4.
 */
type OwnTab = readonly [
  tabId: (typeof TAB_TEXTS)[number],
  order: number,
  page: () => ComponentType<any>,
];

/** The tabs of this package. The module of a page is loaded when the page is first shown. */
const tabs: readonly OwnTab[] = [
  ['General', 1, () => require('./tabs/preferences-general').PreferencesGeneral],
  ['Accounts', 2, () => require('./tabs/preferences-accounts').PreferencesAccounts],
  [
    'Account Groups',
    2.5,
    () => require('./tabs/preferences-account-groups').PreferencesAccountGroups,
  ],
  ['Appearance', 4, () => require('./tabs/preferences-appearance').PreferencesAppearance],
  ['Shortcuts', 5, () => require('./tabs/preferences-keymaps').PreferencesKeymaps],
  ['Mail Rules', 6, () => require('./tabs/preferences-mail-rules').PreferencesMailRules],
];

/**
 * The names are translated at each call, not when the module loads.
 */
export function ownTabs() {
  return tabs.map(
    ([tabId, order, componentClassFn]) =>
      new PreferencesUIStore.TabItem({
        tabId,
        displayName: localized(tabId),
        order,
        componentClassFn,
      }),
  );
}
