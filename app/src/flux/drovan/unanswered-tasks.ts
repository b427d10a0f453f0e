import type { ClientMessage } from '../models/engine-protocol';
import type { DraftSave } from './stored-draft-saves';

/** The draft that such a message saves, if it does. */
export function draftSaveIn(message: ClientMessage): DraftSave | undefined {
  if (message.type !== 'queue-task') return undefined;
  const task = message.task as DraftSave;
  return task.__cls === 'SyncbackDraftTask' ? task : undefined;
}

/**
 * The tasks of which no engine has said anything yet. An engine that ends may never have read them:
 * the account's next one gets them once more, and knows by their ids which of them it has.
 */
export class UnansweredTasks {
  /** By account and task: the message that handed it over, and the one that took it back, if any. */
  private readonly messages = new Map<string, Map<string, readonly ClientMessage[]>>();

  note(accountId: string, message: ClientMessage): void {
    if (message.type !== 'queue-task' && message.type !== 'cancel-task') return;
    const ofAccount = this.messages.get(accountId) ?? new Map<string, readonly ClientMessage[]>();
    this.messages.set(accountId, ofAccount);
    if (message.type === 'queue-task') {
      ofAccount.set((message.task as DraftSave).id, [message]);
      return;
    }
    const known = ofAccount.get(message.taskId);
    if (known) ofAccount.set(message.taskId, [...known, message]);
  }

  /** What an earlier run of the program has left: before everything that has been noted since. */
  noteEarlier(accountId: string, tasks: readonly { readonly id: string }[]): void {
    const earlier = tasks.map((task): [string, readonly ClientMessage[]] => [
      task.id,
      [{ type: 'queue-task', task }],
    ]);
    this.messages.set(accountId, new Map([...earlier, ...(this.messages.get(accountId) ?? [])]));
  }

  noteAnswer(taskId: string): void {
    for (const ofAccount of this.messages.values()) ofAccount.delete(taskId);
  }

  /**
   * For a draft that no engine is there to save. Whether the message was about one: an engine would save
   * it before it heard that nobody wants it any more.
   */
  takeBackDraft(accountId: string, message: ClientMessage): boolean {
    if (message.type !== 'cancel-task') return false;
    const ofAccount = this.messages.get(accountId);
    const [known] = ofAccount?.get(message.taskId) ?? [];
    return !!known && !!draftSaveIn(known) && ofAccount!.delete(message.taskId);
  }

  /** In the order in which they were sent. */
  messagesFor(accountId: string): readonly ClientMessage[] {
    return [...(this.messages.get(accountId)?.values() ?? [])].flat();
  }

  draftSavesFor(accountId: string): DraftSave[] {
    return this.wantedFor(accountId).flatMap(message => draftSaveIn(message) ?? []);
  }

  /** In their JSON form. */
  tasksFor(accountId: string): object[] {
    return this.wantedFor(accountId).flatMap(message =>
      message.type === 'queue-task' ? message.task : [],
    );
  }

  forget(accountId: string): void {
    this.messages.delete(accountId);
  }

  /** Those that were not taken back. */
  private wantedFor(accountId: string): ClientMessage[] {
    const messages = [...(this.messages.get(accountId)?.values() ?? [])];
    return messages.flatMap(([first, takenBack]) => (takenBack ? [] : first!));
  }
}
