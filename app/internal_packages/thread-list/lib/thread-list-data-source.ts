import {
  ObservableListDataSource,
  QueryResultSet,
  type MailboxPerspective,
  type Thread,
} from 'quenby-exports';
import { fromNamedQuerySubscription } from 'quenby-observables';
import { combineLatest, map, startWith, switchMap, tap, type Observable } from 'rxjs';
import { ConversationMessages } from './conversation-messages';
import { followFocus } from './focused-conversation';
import { groupedThreads, type GroupedThread } from './grouped-threads';
import { projectExpanded, type MessagesByThread } from './project-expanded';
import { RowPlaces } from './row-places';
import { ThreadExpansion } from './thread-expansion';
import type { ThreadListItem } from './thread-list-item';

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

  /** @param threads a live query of its own, which ends with this source */
  constructor(threads: LiveThreads) {
    const rows = new LiveRows(threads);
    super(rows.resultSets, range => rows.retain(range));
    this.rows = rows;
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
  private places: RowPlaces | null = null;
  private wanted: RowRange = { start: 0, end: 0 };

  constructor(private readonly threads: LiveThreads) {
    this.resultSets = combineLatest([
      fromNamedQuerySubscription('thread-list', threads),
      ThreadExpansion.changes().pipe(startWith(undefined)),
    ]).pipe(
      map(([result]) => ({ result, grouped: groupedThreads(result) })),
      switchMap(({ result, grouped }) =>
        this.messages
          .of(this.threadsToShow(grouped))
          .pipe(map(messages => this.project(result, grouped, messages))),
      ),
      // Closed groups can leave less rows than the list has asked for.
      tap(() => this.retain(this.wanted)),
    );
  }

  /** @param range rows of the list; the live query counts conversations */
  retain(range: RowRange): void {
    this.wanted = range;
    const { places } = this;
    const { start, end } = range;
    this.threads.replaceRange(
      places ? { start: places.threadOfRow(start), end: places.threadOfRow(end) } : range,
    );
  }

  private threadsToShow(grouped: readonly GroupedThread[]): string[] {
    return grouped
      .filter(
        // Those that were there before their group was closed come back at once when it is opened.
        ({ thread, groupLabel, isInClosedGroup }) =>
          !isInClosedGroup || groupLabel || this.messages.has(thread.id),
      )
      .slice(0, MOST_CONVERSATIONS)
      .map(({ thread }) => thread.id);
  }

  private project(
    threads: QueryResultSet<Thread>,
    grouped: readonly GroupedThread[],
    messages: MessagesByThread,
  ): QueryResultSet<ThreadListItem> {
    const rows = projectExpanded(grouped, messages);
    const range = threads.range();
    const offset = range.offset ?? 0;
    // Rows keep their places while the loaded part moves up and down the list.
    const rowOffset = offset === 0 ? 0 : (this.places?.rowOfThread(offset) ?? offset);
    this.places = new RowPlaces(
      offset,
      rowOffset,
      rows.map(({ length }) => length),
    );
    this.mayGoOn = range.end === threads.query()?.range().end;
    const items = rows.flat();
    followFocus(items);
    return new QueryResultSet<ThreadListItem>({
      _ids: items.map(({ id }) => id),
      _modelsHash: Object.fromEntries(items.map(item => [item.id, item])),
      _offset: rowOffset,
      _query: threads.query() as never,
      _idToIndexHash: null,
    });
  }
}
