import {
  Actions,
  ComponentRegistry,
  DatabaseStore,
  MutableQuerySubscription,
  SearchQueryParser,
  Thread,
  configuredThreadSortOrder,
  type MutableQueryResultSet,
  type QueryResultSet,
} from 'quenby-exports';
import type { Observable, Subscription } from 'rxjs';

type ThreadQuery = ReturnType<typeof DatabaseStore.findAll<Thread>>;

/** What packages may register to find mail elsewhere than in the local database. */
interface SearchResultProvider {
  observeThreadIdsForQuery(query: string): Observable<readonly (string | readonly string[])[]>;
}

interface RowRange {
  readonly start: number;
  readonly end: number;
}

export interface SearchOptions {
  readonly accountIds: readonly string[];
  readonly includesTrashAndSpam: boolean;
}

const MOST_RESULTS = 1000;

/** Whoever pastes a whole letter finds it by its beginning. */
const LONGEST_QUERY = 2000;

/** The conversations that a search finds, as the database changes. Their list is never paged. */
export class SearchQuerySubscription extends MutableQuerySubscription<
  Thread,
  QueryResultSet<Thread>
> {
  private isSearching = false;
  private page = pageAround({ start: 0, end: 0 });
  private providers: readonly Subscription[] = [];

  constructor(
    private readonly searchQuery: string,
    private readonly options: SearchOptions,
  ) {
    super(null, { emitResultSet: true });
    // Whoever made it listens by then.
    setTimeout(() => this.performSearch());
  }

  /** Reads nothing: all that was found is held. The list only gets another part of it. */
  override readonly replaceRange = (rows: RowRange) => {
    const page = pageAround(rows);
    if (page.isEqual(this.page)) return;
    this.page = page;
    if (this._set) this._createResultAndTrigger();
  };

  override onLastCallbackRemoved(): void {
    for (const provider of this.providers) provider.unsubscribe();
    this.providers = [];
  }

  performSearch(): void {
    this.isSearching = true;
    this.performLocalSearch();
    this.performExtensionSearch();
  }

  performLocalSearch(): void {
    const { accountIds, includesTrashAndSpam } = this.options;
    const query = DatabaseStore.findAll<Thread>(Thread);
    if (accountIds.length === 1) query.where({ accountId: accountIds[0] });
    if (!includesTrashAndSpam) query.where({ inAllMail: true });
    query.structuredSearch(treeOf(this.searchQuery));
    this.replaceQuery(sorted(query).background().limit(MOST_RESULTS));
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

  /** The list reads the messages of every conversation that it gets: of a thousand that takes long. */
  protected override resultSetOf(set: MutableQueryResultSet<Thread>): QueryResultSet<Thread> {
    const { offset, limit } = this.page;
    const page = set.clone();
    page.clipToRange(this.page);
    page._query = set.query()!.clone().offset(offset).limit(limit).finalize();
    return page.immutableClone();
  }

  private addThreadIds(found: readonly string[]): void {
    if (found.length === 0) return;
    const id = [...new Set([...(this._set?.ids() ?? []), ...found])];
    this.replaceQuery(sorted(DatabaseStore.findAll<Thread>(Thread).where({ id })));
  }
}

/** As large as that of other lists. */
const pageAround = ({ start, end }: RowRange) =>
  DatabaseStore.findAll<Thread>(Thread).page(start, end).range();

function treeOf(searchQuery: string) {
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
