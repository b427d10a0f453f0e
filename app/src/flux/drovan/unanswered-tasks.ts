interface TaskMessage {
  readonly type?: string;
  readonly task?: { readonly id: string };
  readonly taskId?: string;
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

  noteAnswer(taskId: string): void {
    for (const ofAccount of this.messages.values()) ofAccount.delete(taskId);
  }

  /** In the order in which they were sent. */
  messagesFor(accountId: string): readonly object[] {
    return [...(this.messages.get(accountId)?.values() ?? [])].flat();
  }

  forget(accountId: string): void {
    this.messages.delete(accountId);
  }
}
