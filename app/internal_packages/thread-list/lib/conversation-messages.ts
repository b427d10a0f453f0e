import { DatabaseStore, Message, QuerySubscription, type QueryResultSet } from 'quenby-exports';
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
  type Observable,
} from 'rxjs';
import type { MessagesByThread } from './project-expanded';

type ChangeRecord = Parameters<QuerySubscription<Message>['applyChangeRecord']>[0];
type LiveMessages = Observable<readonly [threadId: string, messages: readonly Message[]]>;

/**
 * The messages of the conversations in a list, as they come and change. Those of conversations that
 * come into the list together are read together, and stay live for as long as their conversation is
 * wanted.
 */
export class ConversationMessages {
  private live: ReadonlyMap<string, LiveMessages> = new Map();

  has(threadId: string): boolean {
    return this.live.has(threadId);
  }

  /** At once when all of them are known already. */
  of(threadIds: readonly string[]): Observable<MessagesByThread> {
    const unknown = threadIds.filter(id => !this.has(id));
    const known = unknown.length > 0 ? this.read(unknown) : of(this.live);
    return known.pipe(
      switchMap(live => {
        this.live = new Map(threadIds.map(id => [id, live.get(id)!]));
        return threadIds.length > 0 ? combineLatest([...this.live.values()]) : of([]);
      }),
      map(entries => new Map(entries)),
    );
  }

  private read(threadIds: readonly string[]): Observable<ReadonlyMap<string, LiveMessages>> {
    // The answer can be older than a change that comes before it.
    const changes: ChangeRecord[] = [];
    const stopListening = DatabaseStore.listen(record => changes.push(record));
    // Nobody else listens to the known ones until then, and they would miss what changes.
    const known = merge(...this.live.values()).subscribe();
    const messages = DatabaseStore.findAll<Message>(Message, { threadId: threadIds });
    return from(messages).pipe(
      catchError(() => of([])), // each conversation will ask for itself
      map(found => {
        const byThread = new Map<string, Message[]>();
        for (const message of found) {
          const { threadId } = message;
          byThread.set(threadId, [...(byThread.get(threadId) ?? []), message]);
        }
        const live = threadIds.map(
          id => [id, liveMessages(id, byThread.get(id), changes)] as const,
        );
        return new Map([...this.live, ...live]);
      }),
      finalize(() => {
        stopListening();
        known.unsubscribe();
      }),
    );
  }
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
