import {
  Actions,
  ComponentRegistry,
  DatabaseStore,
  MutableQuerySubscription,
  RecentlyReadStore,
  SearchQueryParser,
  Thread,
  configuredThreadSortOrder,
  findsManyThreads,
  type Category,
  type QueryResultSet,
  type SearchQueryAST,
} from 'quenby-exports';
import type { Observable, Subscription } from 'rxjs';
import { LeavingResults } from './leaving-results';
import { ThrownAway } from './thrown-away';

type ThreadQuery = ReturnType<typeof DatabaseStore.findAll<Thread>>;
type Results = MutableQuerySubscription<Thread, QueryResultSet<Thread>>;
type ChangeRecord = Parameters<Results['applyChangeRecord']>[0];

/** What packages may register to find mail elsewhere than in the local database. */
interface SearchResultProvider {
  observeThreadIdsForQuery(query: string): Observable<readonly (string | readonly string[])[]>;
}

export interface SearchOptions {
  readonly accountIds: readonly string[];
  readonly includesTrashAndSpam: boolean;
  /** Only what lies in one of these folders or labels, when there are any. */
  readonly within?: readonly Category[];
}

type Timer = ReturnType<typeof setTimeout> | undefined;

const MOST_RESULTS = 1000;
/** About what fits on a screen. The list asks for more as soon as it shows these. */
const FIRST_PAGE = { offset: 0, limit: 30 };

/** Whoever pastes a whole letter finds it by its beginning. */
const LONGEST_QUERY = 2000;

/** Mail often changes many times in a row. */
const SOON_MS = 300;
/** By then the sync engine has brought its index up to date, too. */
const SETTLED_MS = 3000;

/**
 * The conversations that a search finds. The database first tells which they are: to read all of them
 * takes several times as long, and the list only shows some. It pages through them as through any
 * mailbox.
 */
export class SearchQuerySubscription extends MutableQuerySubscription<
  Thread,
  QueryResultSet<Thread>
> {
  private found: readonly string[] = [];
  /** Those of them that are not just leaving. */
  private ids: readonly string[] = [];
  private isSearching = false;
  /** Until packages have added to the results, which then only change one by one. */
  private followsDatabase = true;
  private providers: readonly Subscription[] = [];
  private readonly thrownAway = new ThrownAway();
  private readonly tree: SearchQueryAST.QueryExpression;
  private readonly leaving: LeavingResults;
  private searchSoon: Timer;
  private searchWhenSettled: Timer;

  constructor(
    private readonly searchQuery: string,
    private readonly options: SearchOptions,
  ) {
    super(null, { emitResultSet: true });
    this.tree = treeOf(searchQuery);
    this.leaving = new LeavingResults(this.tree, options.includesTrashAndSpam, ids =>
      this.letGo(ids),
    );
    // Whoever made it listens by then.
    setTimeout(() => this.performSearch());
  }

  override totalCount(): number {
    return this.ids.length;
  }

  override onLastCallbackRemoved(): void {
    this.followsDatabase = false;
    clearTimeout(this.searchSoon);
    clearTimeout(this.searchWhenSettled);
    this.thrownAway.end();
    this.leaving.end();
    for (const provider of this.providers) provider.unsubscribe();
    this.providers = [];
  }

  /** Only the database can tell what else is found now. */
  override applyChangeRecord(record: ChangeRecord): void {
    super.applyChangeRecord(record);
    if (record.objectClass !== 'Thread') return;
    if (this.leaving.hasBroughtBack(record.objects as readonly Thread[])) this.show(this.found);
    if (!this.followsDatabase) return;
    // While mail streams in, the next search waits for the end of the last one.
    this.searchSoon ??= setTimeout(async () => {
      await this.performLocalSearch();
      this.searchSoon = undefined;
    }, SOON_MS);
    clearTimeout(this.searchWhenSettled);
    this.searchWhenSettled = setTimeout(() => void this.performLocalSearch(), SETTLED_MS);
  }

  performSearch(): void {
    this.isSearching = true;
    void this.performLocalSearch();
    this.performExtensionSearch();
  }

  async performLocalSearch(): Promise<void> {
    const query = this.searchedMail();
    let ids: readonly string[] = [];
    try {
      const { tree } = this;
      query.structuredSearch(tree, { findsMany: await findsManyThreads(tree) });
      ids = await sorted(query).background().limit(MOST_RESULTS).idsOnly();
      if (!this.options.includesTrashAndSpam) ids = await this.thrownAway.leftOutOf(ids);
      ids = [...ids, ...(await this.stillBeingRead(ids))];
    } catch (error) {
      const { message } = error as Error;
      console.error(`[query-subscription] query failed: ${message}`, query.sql());
    }
    if (this.followsDatabase) this.show(ids);
  }

  /** A search for unread mail would otherwise lose each conversation in the moment of opening it. */
  private async stillBeingRead(found: readonly string[]): Promise<readonly string[]> {
    const shown = new Set(this.ids);
    for (const id of found) shown.delete(id);
    const id = RecentlyReadStore.ids.filter(read => shown.has(read));
    return id.length > 0 ? this.searchedMail().where({ id }).background().idsOnly() : [];
  }

  performExtensionSearch(): void {
    const components = ComponentRegistry.findComponentsMatching({ role: 'SearchBarResults' });
    this.providers = (components as unknown as readonly SearchResultProvider[]).map(provider =>
      provider
        .observeThreadIdsForQuery(this.searchQuery)
        .subscribe(found => this.addThreadIds(found.flat().filter(Boolean))),
    );
  }

  /** Searching on mail servers is not offered. */
  performRemoteSearch(): void {}

  protected override _createResultAndTrigger(): void {
    super._createResultAndTrigger();
    // The list may show the results of another search by now, which is still to come.
    if (!this.isSearching || this.callbackCount() === 0) return;
    this.isSearching = false;
    Actions.searchCompleted();
  }

  private searchedMail(): ThreadQuery {
    const { accountIds, includesTrashAndSpam, within = [] } = this.options;
    const query = DatabaseStore.findAll<Thread>(Thread);
    if (accountIds.length === 1) query.where({ accountId: accountIds[0] });
    if (!includesTrashAndSpam) query.where({ inAllMail: true });
    if (within.length > 0) {
      query.where(Thread.attributes.categories.containsAny(within.map(({ id }) => id))).distinct();
    }
    return query;
  }

  private addThreadIds(found: readonly string[]): void {
    if (found.length === 0) return;
    this.followsDatabase = false;
    this.show([...new Set([...this.found, ...found])]);
  }

  private letGo(leaving: readonly string[]): void {
    if (!leaving.some(id => this.ids.includes(id))) return;
    this.optimisticallyRemoveItemsById(leaving);
    this.show(this.found);
  }

  private show(found: readonly string[]): void {
    this.found = found;
    const ids = this.leaving.leftOutOf(found);
    this.ids = ids;
    const { offset, limit } = this.query()?.range() ?? FIRST_PAGE;
    const id = ids.length > 0 ? ids : 'none';
    const query = DatabaseStore.findAll<Thread>(Thread).where({ id });
    this.replaceQuery(sorted(query).offset(offset).limit(limit));
  }
}

export function treeOf(searchQuery: string) {
  const query = searchQuery.slice(0, LONGEST_QUERY);
  try {
    return SearchQueryParser.parse(query);
  } catch (error) {
    const { message } = error as Error;
    console.info('Failed to parse local search query, falling back to generic query', message);
    return SearchQueryParser.parseLoosely(query);
  }
}

/** Without a choice, the newest come first. */
function sorted(query: ThreadQuery): ThreadQuery {
  const order = configuredThreadSortOrder();
  return order ? query.order(order) : query;
}
