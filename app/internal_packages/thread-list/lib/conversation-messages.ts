import {
  DatabaseStore,
  Matcher,
  Message,
  QuerySubscription,
  type QueryResultSet,
  type Thread,
} from 'quenby-exports';
import { fromNamedQuerySubscription } from 'quenby-observables';
import {
  catchError,
  combineLatest,
  finalize,
  from,
  map,
  merge,
  of,
  switchMap,
  throttle,
  type Observable,
} from 'rxjs';
import type { MessagesByThread } from './project-expanded';

type ChangeRecord = Parameters<QuerySubscription<Message>['applyChangeRecord']>[0];
type ThreadQuery = NonNullable<ReturnType<QuerySubscription<Thread>['query']>>;
type LiveMessages = Observable<readonly [threadId: string, messages: readonly Message[]]>;

interface Reading {
  readonly found: Promise<readonly Message[]>;
  /** The answer can be older than a change that comes before it. */
  readonly changes: ChangeRecord[];
  stopListening(): void;
}

/**
 * The messages of the conversations in a list, as they come and change. Those of conversations that
 * come into the list together are read together, and stay live for as long as their conversation is
 * wanted.
 */
export class ConversationMessages {
  private live: ReadonlyMap<string, LiveMessages> = new Map();
  private firstReading: Reading | null = null;

  /**
   * Reads those of all conversations that the query is just about to find. A list that opens would
   * otherwise wait for one answer after the other.
   */
  readTogetherWith(threads: ThreadQuery): void {
    const { threadId } = Message.attributes;
    this.firstReading = startReading(new Matcher(threadId, 'in', threads.clone().idsOnly()));
  }

  /** Nobody needs the first ones any more. */
  dropFirstReading(): void {
    this.firstReading?.stopListening();
    this.firstReading = null;
  }

  has(threadId: string): boolean {
    return this.live.has(threadId);
  }

  /** At once when all of them are known already. */
  of(threadIds: readonly string[]): Observable<MessagesByThread> {
    const unknown = threadIds.filter(id => !this.has(id));
    if (unknown.length === 0) this.dropFirstReading();
    const known = unknown.length > 0 ? this.read(unknown) : of(this.live);
    return known.pipe(
      switchMap(live => {
        this.live = new Map(threadIds.map(id => [id, live.get(id)!]));
        if (threadIds.length === 0) return of([]);
        // One change can name messages of hundreds of conversations, and the list draws them all each time.
        return combineLatest([...this.live.values()]).pipe(
          throttle(() => Promise.resolve(), { leading: true, trailing: true }),
        );
      }),
      map(entries => new Map(entries)),
    );
  }

  private read(threadIds: readonly string[]): Observable<ReadonlyMap<string, LiveMessages>> {
    const reading = this.firstReading ?? startReading(Message.attributes.threadId.in(threadIds));
    this.firstReading = null;
    // Nobody else listens to the known ones until then, and they would miss what changes.
    const known = merge(...this.live.values()).subscribe();
    return from(reading.found).pipe(
      catchError(() => of([])), // each conversation will ask for itself
      map(found => {
        const byThread = new Map<string, Message[]>();
        for (const message of found) {
          const { threadId } = message;
          byThread.set(threadId, [...(byThread.get(threadId) ?? []), message]);
        }
        const live = threadIds.map(
          id => [id, liveMessages(id, byThread.get(id), reading.changes)] as const,
        );
        return new Map([...this.live, ...live]);
      }),
      finalize(() => {
        reading.stopListening();
        known.unsubscribe();
      }),
    );
  }
}

function startReading(matcher: Matcher): Reading {
  const changes: ChangeRecord[] = [];
  const stopListening = DatabaseStore.listen(record => changes.push(record));
  const found = DatabaseStore.findAll<Message>(Message, [matcher]).run();
  found.catch(() => {}); // the list may be closed by then
  return { found, changes, stopListening };
}

function liveMessages(
  threadId: string,
  initialModels: readonly Message[] | undefined,
  changes: readonly ChangeRecord[],
): LiveMessages {
  const subscription = new QuerySubscription<Message, QueryResultSet<Message>>(
    DatabaseStore.findAll<Message>(Message, { threadId }),
    { initialModels, emitResultSet: true },
  );
  for (const change of changes) subscription.applyChangeRecord(change);
  return fromNamedQuerySubscription(`message-${threadId}`, subscription).pipe(
    map(result => [threadId, result.models().filter(message => !message.isHidden())] as const),
  );
}
