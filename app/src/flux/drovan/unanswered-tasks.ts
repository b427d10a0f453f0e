import type { DraftSave } from './stored-draft-saves';

export interface TaskMessage {
  readonly type?: string;
  readonly task?: { readonly id: string; readonly __cls?: string };
  readonly taskId?: string;
}

/** The draft that such a message saves, if it does. */
export function draftSaveIn({ type, task }: TaskMessage): DraftSave | undefined {
  const isSave = type === 'queue-task' && task?.__cls === 'SyncbackDraftTask';
  return isSave ? (task as DraftSave) : undefined;
}

/**
 * The tasks of which no engine has said anything yet. An engine that ends may never have read them:
 * the account's next one gets them once more, and knows by their ids which of them it has.
 */
export class UnansweredTasks {
  /** By account and task: the message that handed it over, and the one that took it back, if any. */
  private readonly messages = new Map<string, Map<string, readonly object[]>>();

  note(accountId: string, message: object): void {
    const { type, task, taskId = '' } = message as TaskMessage;
    const ofAccount = this.messages.get(accountId) ?? new Map<string, readonly object[]>();
    this.messages.set(accountId, ofAccount);
    const known = ofAccount.get(taskId);
    if (type === 'queue-task') ofAccount.set(task!.id, [message]);
    else if (type === 'cancel-task' && known) ofAccount.set(taskId, [...known, message]);
  }

  /** What an earlier run of the program has left: before everything that has been noted since. */
  noteEarlier(accountId: string, tasks: readonly { readonly id: string }[]): void {
    const earlier = tasks.map(task => [task.id, [{ type: 'queue-task', task }]] as const);
    this.messages.set(accountId, new Map([...earlier, ...(this.messages.get(accountId) ?? [])]));
  }

  noteAnswer(taskId: string): void {
    for (const ofAccount of this.messages.values()) ofAccount.delete(taskId);
  }

  /**
   * For a draft that no engine is there to save. Whether the message was about one: an engine would save
   * it before it heard that nobody wants it any more.
   */
  takeBackDraft(accountId: string, { type, taskId = '' }: TaskMessage): boolean {
    const ofAccount = this.messages.get(accountId);
    const [known] = ofAccount?.get(taskId) ?? [];
    return type === 'cancel-task' && !!known && !!draftSaveIn(known) && ofAccount!.delete(taskId);
  }

  /** In the order in which they were sent. */
  messagesFor(accountId: string): readonly object[] {
    return [...(this.messages.get(accountId)?.values() ?? [])].flat();
  }

  /** But for those that were taken back. */
  draftSavesFor(accountId: string): DraftSave[] {
    const messages = [...(this.messages.get(accountId)?.values() ?? [])];
    return messages.flatMap(([first, takenBack]) => (takenBack ? [] : (draftSaveIn(first!) ?? [])));
  }

  forget(accountId: string): void {
    this.messages.delete(accountId);
  }
}
