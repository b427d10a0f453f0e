import { PreferencesUIStore, localized } from 'quenby-exports';
import type { ComponentType } from 'react';

const TAB_TEXTS = [
  'General',
  'Accounts',
  'Account Groups',
  'Appearance',
  'Shortcuts',
  'Mail Rules',
] as const;

type OwnTab = readonly [
  tabId: (typeof TAB_TEXTS)[number],
  order: number,
  page: () => ComponentType<any>,
];

/** The tabs of this package. The module of a page is loaded when the page is first shown. */
const tabs: readonly OwnTab[] = [
  ['General', 1, () => require('./tabs/preferences-general').PreferencesGeneral],
];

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
