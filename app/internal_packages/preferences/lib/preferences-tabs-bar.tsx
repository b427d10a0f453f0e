/*
 * Shows the tabs as a vertical list and turns clicks and keys into `switchPreferencesTab` actions.
 * The selection is not kept here but comes back through the props. A key reaches the single tab
 * first, which answers Enter and Space, and then bubbles up to the list, which answers the arrows,
 * Home and End.
 */
import {
  Actions,
  localized,
  type PreferencesSelection,
  type PreferencesUIStoreTab,
} from 'quenby-exports';
import { useRef, type KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { PreferencesIcon } from './preferences-icon';

interface PreferencesTabsBarProps {
  readonly tabs: readonly PreferencesUIStoreTab[];
  readonly selection: PreferencesSelection;
}

/** All tabs below each other. The arrow keys select the next or the previous one. */
export function PreferencesTabsBar({ tabs, selection }: PreferencesTabsBarProps) {
  // Its children have to match `tabs` one to one, because the same index picks the tab and the
  // element to focus.
  const list = useRef<HTMLDivElement>(null);
  const selectByKey = (event: KeyboardEvent) => {
    // With Alt held, the left arrow leads back.
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    // Is -1 when no tab has the selected id. The down arrow then leads to the first one.
    const current = tabs.findIndex(({ tabId }) => tabId === selection.tabId);
    const index = indexForKey(event.key, current, tabs.length);
    if (index === undefined) return;
    event.preventDefault();
    event.stopPropagation(); // or the page would scroll too
    // A page takes the focus when it appears. Whoever goes through the tabs by key needs it here.
    flushSync(() => Actions.switchPreferencesTab(tabs[index]!.tabId));
    (list.current!.children[index] as HTMLElement).focus();
  };
  return (
    <div className="container-preference-tabs">
      <div
        ref={list}
        className="preferences-tabs"
        role="tablist"
        aria-orientation="vertical"
        aria-label={localized('Preferences tabs')}
        onKeyDown={selectByKey}
      >
        {tabs.map(tabItem => (
          <PreferencesTabItem key={tabItem.tabId} tabItem={tabItem} selection={selection} />
        ))}
      </div>
    </div>
  );
}
PreferencesTabsBar.displayName = 'PreferencesTabsBar';

/**
 * The arrows wrap around: with six tabs, down from 5 gives (5 + 1) % 6 = 0, and up from 0 gives (0
 * - 1 + 6) % 6 = 5. Without adding `count`, `%` would yield -1. `undefined` leaves the key to
 * others.
 */
function indexForKey(key: string, current: number, count: number): number | undefined {
  switch (key) {
    case 'ArrowRight':
    case 'ArrowDown':
      return (current + 1) % count;
    case 'ArrowLeft':
    case 'ArrowUp':
      return (current - 1 + count) % count;
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return undefined;
  }
}

interface PreferencesTabItemProps {
  readonly tabItem: PreferencesUIStoreTab;
  readonly selection: PreferencesSelection;
}

export function PreferencesTabItem({ tabItem, selection }: PreferencesTabItemProps) {
  const { tabId, displayName } = tabItem;
  // Also decides `tabIndex`, so that the Tab key stops at the selected tab only.
  const isSelected = tabId === selection.tabId;
  const select = () => Actions.switchPreferencesTab(tabId);
  const selectByKey = (event: KeyboardEvent) => {
    // A `div` is not clicked by these keys as a button would be.
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    select();
  };
  return (
    <div
      className={isSelected ? 'item active' : 'item'}
      role="tab"
      aria-selected={isSelected}
      aria-label={displayName}
      tabIndex={isSelected ? 0 : -1}
      onClick={select}
      onKeyDown={selectByKey}
    >
      <PreferencesIcon tabId={tabId} />
      <div className="name">{displayName}</div>
    </div>
  );
}
PreferencesTabItem.displayName = 'PreferencesTabItem';
