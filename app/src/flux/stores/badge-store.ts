import { QuenbyStore } from '../../global/quenby-store';
import { isWindows } from '../../platform/current-platform';
import { ipcBridge } from '../../platform/ipc';
import { AccountStore } from './account-store';
import { CategoryStore } from './category-store';
import { FocusedPerspectiveStore } from './focused-perspective-store';
import { ThreadCountsStore } from './thread-counts-store';

const COUNT_BADGE = 'core.notifications.countBadge';
const ALL_ACCOUNTS = 'core.notifications.countBadgeAllAccounts';
const MOST_SHOWN = 999;

/** How much mail is in the inboxes in view. The main window shows it on the program's icon. */
class BadgeStoreClass extends QuenbyStore {
  private _unread?: number;
  private _total?: number;

  constructor() {
    super();
    for (const store of [FocusedPerspectiveStore, ThreadCountsStore, AccountStore]) {
      this.listenTo(store, this.updateCounts);
    }
    AppEnv.config.onDidChange(ALL_ACCOUNTS, () => this.updateCounts());
    AppEnv.config.onDidChange(COUNT_BADGE, ({ newValue }) => {
      if (newValue === 'hide') setBadge('');
      else this.showBadge();
    });
    this.updateCounts();
  }

  unread(): number {
    return this._unread!;
  }

  total(): number {
    return this._total!;
  }

  private updateCounts(): void {
    const accountIds = AppEnv.config.get(ALL_ACCOUNTS)
      ? AccountStore.accountIds()
      : FocusedPerspectiveStore.current().accountIds;
    let unread = 0;
    let total = 0;
    for (const { id } of CategoryStore.getCategoriesWithRoles(accountIds, 'inbox')) {
      unread += ThreadCountsStore.unreadCountForCategoryId(id) ?? 0;
      total += ThreadCountsStore.totalCountForCategoryId(id) ?? 0;
    }
    if (unread === this._unread && total === this._total) return;
    this._unread = unread;
    this._total = total;
    this.showBadge();
    this.trigger();
  }

  private showBadge(): void {
    const setting = AppEnv.config.get(COUNT_BADGE);
    if (!setting || setting === 'hide' || !AppEnv.isMainWindow()) return;
    setBadge(badgeText(setting === 'unread' ? this.unread() : this.total()));
  }
}

export const BadgeStore = new BadgeStoreClass();

function badgeText(count: number): string {
  if (count > MOST_SHOWN) return `${MOST_SHOWN}+`;
  return count > 0 ? String(count) : '';
}

function setBadge(text: string): void {
  ipcBridge.send('set-badge-value', text);
  // Windows has no badges of its own: a picture on the taskbar takes their place.
  if (isWindows()) ipcBridge.send('set-overlay-icon', parseInt(text, 10) || 0);
}
