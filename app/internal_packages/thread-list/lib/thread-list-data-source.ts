import {
  DatabaseStore,
  ObservableListDataSource,
  QueryResultSet,
  Thread,
  threadIdOfRow,
  type Category,
  type MailboxPerspective,
} from 'quenby-exports';
import { fromNamedQuerySubscription } from 'quenby-observables';
import {
  combineLatest,
  map,
  startWith,
  switchMap,
  tap,
  type Observable,
  type Subscription,
} from 'rxjs';
import { ConversationMessages } from './conversation-messages';
import { days } from './days';
import { followFocus } from './focused-conversation';
import { groupedThreads, type GroupedThread } from './grouped-threads';
import { projectExpanded, type MessagesByThread } from './project-expanded';
import { RowPlaces } from './row-places';
import { ThreadExpansion } from './thread-expansion';
import { isClosedGroup, isMessageRow, type ThreadListItem } from './thread-list-item';

type Place = Pick<Category, 'role'>;
type LiveThreads = NonNullable<ReturnType<MailboxPerspective['threads']>>;

interface RowRange {
  readonly start: number;
  readonly end: number;
}

/**
 * More conversations than a list shows and keeps around that. Larger windows are only read to get past
 * closed groups, and nobody needs the messages of what comes after.
 */
const MOST_CONVERSATIONS = 400;

/** The rows of the thread list: conversations with their messages, in date groups. */
export class ThreadListDataSource extends ObservableListDataSource<ThreadListItem> {
  private readonly rows: LiveRows;

  /**
   * @param threads a live query of its own, which ends with this source
   * @param totalCount how many conversations there are in all, where somebody knows
   * @param inView the folders and labels whose mail the list shows
   */
  constructor(
    threads: LiveThreads,
    private readonly totalCount: () => number | undefined = () => undefined,
    inView: () => readonly Place[] = () => [],
  ) {
    const rows = new LiveRows(threads, inView);
    super(rows.resultSets, range => rows.retain(range));
    this.rows = rows;
  }

  /** The scroll bar can only lead to the last conversation of a long list when it is counted in. */
  override count(): number {
    const loaded = super.count();
    const total = this.totalCount();
    if (!total || !this.rows.mayGoOn) return loaded;
    return Math.max(loaded, this.rows.rowOfThread(total));
  }

  /** Not while others are being read in the place of all that the person has moved away. */
  override empty(): boolean {
    return super.empty() && !this.rows.mayGoOn;
  }

  /** What is done to a closed group would happen to its first conversation, unseen. */
  override isHeading(item: ThreadListItem): boolean {
    return isClosedGroup(item);
  }

  override itemsCurrentlyInViewMatching(matches: (item: ThreadListItem) => boolean) {
    // Messages have their conversation beside them, which must not count twice.
    const isOffered = (item: ThreadListItem) => !isClosedGroup(item) && !isMessageRow(item);
    return super.itemsCurrentlyInViewMatching(item => isOffered(item) && matches(item));
  }

  override cleanup(): void {
    super.cleanup();
    this.rows.end();
  }

  /** Without their messages, like all that is selected and has changed since. */
  override itemsBetween(first: ThreadListItem, last: ThreadListItem) {
    const threads = this.rows.threadsBetween(threadIdOfRow(first.id), threadIdOfRow(last.id));
    return threads as Promise<readonly Thread[]> as Promise<readonly ThreadListItem[]>;
  }

  override firstItems(count: number, where?: Readonly<Record<string, unknown>>) {
    return this.rows.firstThreads(count, where) as Promise<readonly Thread[]> as Promise<
      readonly ThreadListItem[]
    >;
  }

  /** Of all conversations of an account that the list stands for, loaded or not. */
  unreadIds(accountId: string): Promise<string[]> {
    return this.rows.unreadIds(accountId);
  }

  protected override mayGoOn(): boolean {
    return this.rows.mayGoOn;
  }
}

class LiveRows {
  readonly resultSets: Observable<QueryResultSet<ThreadListItem>>;
  /** Whether there may be more conversations behind the loaded ones. */
  mayGoOn = false;
  private readonly messages = new ConversationMessages();
  private places = new RowPlaces(0, 0, []);
  private wanted: RowRange = { start: 0, end: 0 };
  /** One page after the other: somebody who drags the scroll bar passes hundreds of them. */
  private isLoading: boolean;
  private readonly following: Subscription;

  constructor(
    private readonly threads: LiveThreads,
    private readonly inView: () => readonly Place[],
  ) {
    const query = threads.query();
    // Then the first page is already on its way.
    this.isLoading = Boolean(query?.range().limit);
    if (query && this.isLoading) this.messages.readTogetherWith(query);
    const results = fromNamedQuerySubscription('thread-list', threads);
    // What changes before anybody looks at the list would otherwise be missing from that page.
    this.following = results.subscribe();
    this.resultSets = combineLatest([
      results,
      ThreadExpansion.changes().pipe(startWith(undefined)),
      // Yesterday's mail must not stand below "Today" until something else comes.
      days(),
    ]).pipe(
      map(([result]) => ({ result, grouped: groupedThreads(result) })),
      switchMap(({ result, grouped }) =>
        this.messages
          .of(this.threadsToShow(grouped))
          .pipe(map(messages => this.project(result, grouped, messages))),
      ),
      tap(rows => {
        this.isLoading = false;
        // Closed groups can leave less rows than the list has asked for. None at all far down means
        // that the list has become much shorter.
        const isBeyondEnd = rows.empty() && rows.range().offset! > 0;
        this.retain(isBeyondEnd ? { start: 0, end: 0 } : this.wanted);
      }),
    );
  }

  /** @param range rows of the list; the live query counts conversations */
  retain(range: RowRange): void {
    this.wanted = range;
    // A search first has to find out which conversations there are.
    const former = this.threads.query()?.range();
    if (this.isLoading || !former) return;
    this.threads.replaceRange({
      start: this.places.threadOfRow(range.start),
      end: this.places.threadOfRow(range.end),
    });
    this.isLoading = !this.threads.query()!.range().isEqual(former);
  }

  end(): void {
    this.following.unsubscribe();
    this.messages.dropFirstReading();
  }

  /** Without those in closed groups: nobody sees that they are selected. */
  async threadsBetween(firstId: string, lastId: string): Promise<Thread[]> {
    const query = this.threads.queryOfRemaining();
    if (!query) return [];
    const ids = await query.clone().offset(null).limit(null).idsOnly();
    const [from, to] = [ids.indexOf(firstId), ids.indexOf(lastId)];
    if (from === -1 || to === -1) return [];
    const offset = Math.min(from, to);
    // By their ids: with mail that comes in meanwhile, others would stand in these places.
    const between = ids.slice(offset, Math.max(from, to) + 1);
    const threads = this.inSight(await DatabaseStore.modelify(Thread, between), offset);
    return from <= to ? threads : threads.reverse();
  }

  async firstThreads(count: number, where?: Readonly<Record<string, unknown>>): Promise<Thread[]> {
    const query = this.threads.queryOfRemaining()?.clone().where(where);
    if (!query) return [];
    const found = await query.offset(0).limit(count);
    return this.inSight(found as unknown as readonly Thread[], 0);
  }

  async unreadIds(accountId: string): Promise<string[]> {
    const query = this.threads.queryOfRemaining()?.clone().where({ accountId, unread: true });
    return query ? query.offset(null).limit(null).idsOnly() : [];
  }

  private inSight(threads: readonly Thread[], offset: number): Thread[] {
    const set = new QueryResultSet<Thread>({
      _ids: threads.map(({ id }) => id),
      _modelsHash: Object.fromEntries(threads.map(thread => [thread.id, thread])),
      _offset: offset,
      _query: this.threads.query() as never,
      _idToIndexHash: null,
    });
    return groupedThreads(set).flatMap(one => (one.isInClosedGroup ? [] : one.thread));
  }

  rowOfThread(position: number): number {
    return this.places.rowOfThread(position);
  }

  private threadsToShow(grouped: readonly GroupedThread[]): string[] {
    const hasRow = ({ groupLabel, isInClosedGroup }: GroupedThread) =>
      !isInClosedGroup || Boolean(groupLabel);
    // Those that were there before their group was closed come back at once when it is opened. They
    // must not take the room of what stands below the group.
    const kept = grouped.filter(one => !hasRow(one) && this.messages.has(one.thread.id));
    return [...grouped.filter(hasRow), ...kept]
      .slice(0, MOST_CONVERSATIONS)
      .map(({ thread }) => thread.id);
  }

  private project(
    threads: QueryResultSet<Thread>,
    grouped: readonly GroupedThread[],
    messages: MessagesByThread,
  ): QueryResultSet<ThreadListItem> {
    const rows = projectExpanded(grouped, messages, this.inView());
    const range = threads.range();
    const offset = range.offset ?? 0;
    // Rows keep their places while the loaded part moves up and down the list.
    const rowOffset = this.places.rowOfThread(offset);
    this.places = new RowPlaces(
      offset,
      offset === 0 ? 0 : rowOffset,
      rows.map(({ length }) => length),
    );
    const isFull = range.end === threads.query()?.range().end;
    this.mayGoOn = isFull || (this.mayGoOn && this.threads.hasGap());
    const items = rows.flat();
    followFocus(items);
    return new QueryResultSet<ThreadListItem>({
      _ids: items.map(({ id }) => id),
      _modelsHash: Object.fromEntries(items.map(item => [item.id, item])),
      _offset: this.places.rowOffset,
      _query: threads.query() as never,
      _idToIndexHash: placesOf(items, grouped),
    });
  }
}

/**
 * A conversation that a closed group hides stands where the group's heading does. It has not left the list:
 * whoever reads it goes on reading, and the keyboard goes on from there.
 */
function placesOf(
  items: readonly ThreadListItem[],
  grouped: readonly GroupedThread[],
): ReadonlyMap<string, number> {
  const places = new Map(items.map(({ id }, index) => [id, index]));
  let heading: number | undefined;
  for (const { thread, groupLabel, isInClosedGroup } of grouped) {
    if (groupLabel) heading = places.get(thread.id);
    else if (isInClosedGroup && heading !== undefined) places.set(thread.id, heading);
  }
  return places;
}
