import {
  AccountStore,
  Actions,
  CategoryStore,
  DatabaseStore,
  TaskFactory,
  Thread,
} from 'quenby-exports';
import { fromQuery, fromStore } from 'quenby-observables';
import { useEffect, useState } from 'react';
import { switchMap } from 'rxjs';

/** The conversations in all inboxes, as they come and go. */
const threadsInInbox = () =>
  fromStore(CategoryStore).pipe(
    switchMap(() => {
      const inboxes = AccountStore.accounts().map(each => CategoryStore.getInboxCategory(each));
      const ids = inboxes.flatMap(inbox => inbox?.id ?? []);
      const isInInbox = Thread.attributes.categories.containsAny(ids);
      return fromQuery(DatabaseStore.findAll<Thread>(Thread).where(isInInbox).limit(50));
    }),
  );

/** The least that a mail client shows: enough to try the whole way of a change to the server. */
export function PlainInbox() {
  const [threads, setThreads] = useState<readonly Thread[]>([]);
  useEffect(() => {
    const subscription = threadsInInbox().subscribe(setThreads);
    return () => subscription.unsubscribe();
  }, []);
  return (
    <ul aria-label="Inbox">
      {threads.map(thread => (
        <li key={thread.id}>
          {thread.subject}
          <button onClick={() => archive(thread)}>Archive</button>
        </li>
      ))}
    </ul>
  );
}
PlainInbox.displayName = 'PlainInbox';

function archive(thread: Thread) {
  Actions.queueTasks(TaskFactory.tasksForArchiving({ threads: [thread], source: 'Plain Inbox' }));
}
