import { QuenbyStore } from '../../global/quenby-store';
import { localized } from '../../intl';
import { debounced } from '../../utils/debounce';
import type { Category } from '../models/category';
import { Folder } from '../models/folder';
import { AccountStore } from './account-store';
import { CategoryStore } from './category-store';

/** How far the sync engine has come with a folder; the shares go from 0 to 1. */
export interface FolderProgress {
  readonly busy: boolean;
  readonly scanProgress: number;
  readonly bodyProgress: number;
}

/** By the folder's path. */
export type AccountProgress = Readonly<Record<string, FolderProgress>>;

export interface SyncSummary {
  readonly progress: number;
  /** What is going on; null when nothing is. */
  readonly phrase: string | null;
}

/** The engines note their progress many times a second, and each notice redraws views. */
const TRIGGER_AFTER_MS = 100;
/** Of a folder's work, as far as its bodies are fetched too. */
const SCAN_SHARE = 0.4;
const ROLES_WITHOUT_BODIES = ['spam', 'trash'];
const MESSAGES_PER_WEIGHT = 10_000;

/** How far the sync engines have come with each folder, with each account and in all. */
class FolderSyncProgressStoreClass extends QuenbyStore {
  private state: Readonly<Record<string, AccountProgress>> = {};
  private summary: SyncSummary = { progress: 0, phrase: null };
  private readonly triggerSoon = debounced(TRIGGER_AFTER_MS, () => this.trigger());

  constructor() {
    super();
    this.listenTo(AccountStore, this.refresh);
    this.listenTo(CategoryStore, this.refresh);
    this.refresh();
  }

  /** By account id. */
  getSyncState(): Readonly<Record<string, AccountProgress>> {
    return this.state;
  }

  getSummary(): SyncSummary {
    return this.summary;
  }

  /** Whether the engine has begun to read the account's folders: then all of them are known. */
  isCategoryListSynced(accountId: string): boolean {
    return Object.values(this.state[accountId] ?? {}).some(({ scanProgress }) => scanProgress > 0);
  }

  whenCategoryListSynced(accountId: string): Promise<void> {
    return this.when(() => this.isCategoryListSynced(accountId));
  }

  /** One folder of the account, or any when no path is given. */
  isSyncingAccount(accountId: string, path?: string): boolean {
    const folders = this.state[accountId];
    if (!folders || !this.isCategoryListSynced(accountId)) return true;
    const folder = path === undefined ? undefined : folders[path];
    return folder ? folder.busy : Object.values(folders).some(({ busy }) => busy);
  }

  isSyncing(): boolean {
    return Object.keys(this.state).some(accountId => this.isSyncingAccount(accountId));
  }

  whenSyncComplete(): Promise<void> {
    return this.when(() => !this.isSyncing());
  }

  private when(isReached: () => boolean): Promise<void> {
    if (isReached()) return Promise.resolve();
    return new Promise(resolve => {
      const stopListening = this.listen(() => {
        if (!isReached()) return;
        stopListening();
        resolve();
      });
    });
  }

  private refresh(): void {
    const accountIds = AccountStore.accountIds();
    const folders = accountIds.map(id => CategoryStore.categories(id).filter(isFolder));
    const progress = folders.map(progressByPath);
    this.state = Object.fromEntries(accountIds.map((id, index) => [id, progress[index]!]));
    this.summary = { progress: overallProgress(folders.flat()), phrase: phraseFor(progress) };
    this.triggerSoon();
  }
}

export const FolderSyncProgressStore = new FolderSyncProgressStoreClass();

function isFolder(category: Category): category is Folder {
  return category instanceof Folder;
}

function progressByPath(folders: readonly Folder[]): AccountProgress {
  return Object.fromEntries(folders.map(folder => [folder.path, progressOf(folder)]));
}

function progressOf({ localStatus }: Folder): FolderProgress {
  const {
    busy = true,
    uidnext = 1,
    syncedMinUID = 0,
    bodiesPresent = 0,
    bodiesWanted = 0,
  } = localStatus ?? {};
  return {
    busy,
    scanProgress: syncedMinUID > 0 ? 1 - (syncedMinUID - 1) / uidnext : 0,
    bodyProgress: bodiesWanted > 0 ? bodiesPresent / bodiesWanted : 1,
  };
}

/** Large folders count for more. */
function overallProgress(folders: readonly Folder[]): number {
  let done = 0;
  let all = 0;
  for (const folder of folders) {
    const { scanProgress, bodyProgress } = progressOf(folder);
    const weight = (folder.localStatus?.uidnext ?? 1) / MESSAGES_PER_WEIGHT;
    const scanShare = ROLES_WITHOUT_BODIES.includes(folder.role) ? 1 : SCAN_SHARE;
    done += weight * (scanProgress * scanShare + bodyProgress * (1 - scanShare));
    all += weight;
  }
  return done / (all || 1);
}

/** Tells of the first account that has more to do than to look for new mail. */
function phraseFor(accounts: readonly AccountProgress[]): string | null {
  let isChecking = false;
  for (const folders of accounts) {
    const busy = Object.values(folders).filter(folder => folder.busy);
    if (busy.some(({ scanProgress }) => scanProgress < 1)) return localized('Scanning messages');
    if (busy.some(({ bodyProgress }) => bodyProgress < 1)) return localized('Caching recent mail');
    isChecking ||= busy.length > 0;
  }
  return isChecking ? localized('Checking for mail') : null;
}
