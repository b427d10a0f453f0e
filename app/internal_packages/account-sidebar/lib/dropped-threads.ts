import type { DragEvent } from 'react';
import { FocusedPerspectiveStore, type MailboxPerspective } from 'quenby-exports';

const THREADS = 'quenby-threads-data';
/** Types of data can be read while something is dragged, their content only when it is dropped. */
const ACCOUNTS = 'quenby-accounts=';

/** Whether the drag is of conversations that the mailbox takes, and that are not there already. */
export function acceptsThreads(perspective: MailboxPerspective, { dataTransfer }: DragEvent) {
  const types = [...dataTransfer.types];
  if (!types.includes(THREADS)) return false;
  if (perspective.isEqual(FocusedPerspectiveStore.current())) return false;
  const accounts = types.find(type => type.startsWith(ACCOUNTS)) ?? '';
  return perspective.canReceiveThreadsFromAccountIds(accounts.slice(ACCOUNTS.length).split(','));
}

export function dropThreads(perspective: MailboxPerspective, { dataTransfer }: DragEvent): void {
  const text = dataTransfer.getData(THREADS);
  if (!text) return;
  let dropped: { readonly threadIds: readonly string[] };
  try {
    dropped = JSON.parse(text);
  } catch (error) {
    console.error('[account-sidebar] What was dropped could not be read', error);
    return;
  }
  void perspective.receiveThreadIds(dropped.threadIds);
}
