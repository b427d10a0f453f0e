import { QuenbyStore } from '../../global/quenby-store';
import { throttled } from '../../utils/throttle';
import { Actions } from '../actions';
import { isEqual } from '../models/utils/equality';
import { DatabaseStore } from './database-store';

interface Counts {
  readonly unread: number;
  readonly total: number;
}

interface CountsRow extends Counts {
  readonly categoryId: string;
}

/** New mail can change conversations many times a second, and each change of a count redraws views. */
const REFRESH_INTERVAL_MS = 1000;

/**
 * How many conversations each folder and label has, and how many of them are unread. The sync engine
 * counts; only the main window shows the counts and reads them.
 */
class ThreadCountsStoreClass extends QuenbyStore {
  private counts: Readonly<Record<string, Counts>> = {};

  constructor() {
    super();
    if (!AppEnv.isMainWindow()) return;
    const refreshSoon = throttled(REFRESH_INTERVAL_MS, () => void this.refresh());
    this.listenTo(DatabaseStore, ({ objectClass }) => {
      if (objectClass === 'Thread') refreshSoon();
    });
    this.listenTo(Actions.readMailAgain, refreshSoon);
    refreshSoon();
  }

  /** Nothing when the engine has not counted it yet. */
  unreadCountForCategoryId(categoryId: string): number | undefined {
    return this.counts[categoryId]?.unread;
  }

  totalCountForCategoryId(categoryId: string): number | undefined {
    return this.counts[categoryId]?.total;
  }

  private async refresh(): Promise<void> {
    let rows: readonly CountsRow[] | null;
    try {
      rows = (await DatabaseStore._query('SELECT * FROM `ThreadCounts`')) as typeof rows;
    } catch (error) {
      console.warn('[thread-counts] could not be read, trying again with the next change', error);
      return;
    }
    if (!rows) return;
    const counts = Object.fromEntries(
      rows.map(({ categoryId, unread, total }) => [categoryId, { unread, total }]),
    );
    if (isEqual(counts, this.counts)) return;
    this.counts = counts;
    this.trigger();
  }
}

export const ThreadCountsStore = new ThreadCountsStoreClass();
