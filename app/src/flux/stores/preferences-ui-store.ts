import type { ComponentType } from 'react';
import { QuenbyStore } from '../../global/quenby-store';
import { ipcBridge } from '../../platform/ipc';
import { debounced } from '../../utils/debounce';
import { Actions } from '../actions';
import { WorkspaceStore } from './workspace-store';

export interface PreferencesTabOptions {
  readonly tabId: string;
  /** Already in the person's language. */
  readonly displayName: string;
  /** Gives the page. Asked only when the tab is shown. */
  readonly componentClassFn: () => ComponentType<any>;
  /** Tabs without one come last. */
  readonly order?: number;
}

/** A tab of the preferences. */
export class PreferencesUIStoreTab implements PreferencesTabOptions {
  readonly tabId: string;
  readonly displayName: string;
  readonly componentClassFn: () => ComponentType<any>;
  readonly order: number;

  constructor({ tabId, displayName, componentClassFn, order }: PreferencesTabOptions) {
    this.tabId = tabId;
    this.displayName = displayName;
    this.componentClassFn = componentClassFn;
    this.order = order || Infinity;
  }
}

export interface PreferencesSelection {
  readonly tabId: string | null;
  /** Whom the tab was opened for, where it shows one account at a time. */
  readonly accountId: string | null;
}

const MAIN_TAB_ITEM_ID = 'General';

/** Packages register their tabs in a row. */
const TRIGGER_AFTER_MS = 20;

/** The tabs of the preferences and which one is shown. Only the main window shows any. */
class PreferencesUIStoreClass extends QuenbyStore {
  readonly TabItem = PreferencesUIStoreTab;
  private registered: readonly PreferencesUIStoreTab[] = [];
  private selected: PreferencesSelection = { tabId: null, accountId: null };
  private readonly triggerSoon = debounced(TRIGGER_AFTER_MS, () => this.trigger());

  constructor() {
    super();
    if (AppEnv.isMainWindow()) {
      this.listenTo(Actions.openPreferences, this.openPreferences);
      this.listenTo(Actions.switchPreferencesTab, this.switchPreferencesTab);
      const open = () => this.openPreferences();
      ipcBridge.on('open-preferences', open);
      AppEnv.commands.add(document.body, 'application:open-preferences', open);
    }
    AppEnv.commands.add(document.body, 'core:show-keybindings', () => {
      Actions.openPreferences();
      Actions.switchPreferencesTab('Shortcuts');
    });
  }

  /** In their order; those of the same order as they were registered. */
  tabs(): readonly PreferencesUIStoreTab[] {
    return this.registered;
  }

  selection(): PreferencesSelection {
    return this.selected;
  }

  registerPreferencesTab(tab: PreferencesUIStoreTab): void {
    this.registered = [...this.registered, tab].sort(byOrder);
    if (tab.tabId === MAIN_TAB_ITEM_ID) this.selected = { ...this.selected, tabId: tab.tabId };
    this.triggerSoon();
  }

  unregisterPreferencesTab(tabItemOrId: PreferencesUIStoreTab | string): void {
    this.registered = this.registered.filter(
      tab => tab !== tabItemOrId && tab.tabId !== tabItemOrId,
    );
    this.triggerSoon();
  }

  switchPreferencesTab(tabId: string, options?: { accountId?: string } | null): void {
    if (!this.registered.some(tab => tab.tabId === tabId)) {
      console.warn(`[preferences] ignoring a switch to unregistered tab "${tabId}"`);
      return;
    }
    this.selected = { tabId, accountId: options?.accountId || this.selected.accountId };
    this.trigger();
  }

  openPreferences(): void {
    ipcBridge.send('command', 'application:show-main-window');
    const { Preferences } = WorkspaceStore.Sheet;
    if (Preferences && WorkspaceStore.topSheet() !== Preferences) Actions.pushSheet(Preferences);
  }
}

function byOrder(one: PreferencesUIStoreTab, other: PreferencesUIStoreTab): number {
  // Infinity minus itself is no number.
  return one.order === other.order ? 0 : one.order - other.order;
}

export const PreferencesUIStore = new PreferencesUIStoreClass();
