import { threadIdOfRow } from '../../utils/message-row-ids';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { Message } from '../models/message';
import type { Thread } from '../models/thread';
import { tellOfRefusedTask } from './refusal';
import { Task, type TaskError } from './task';

/** Who only reads or gets mail has asked for nothing, and would get a dialog for each message. */
const WITHOUT_WISH = ['Thread Selected', 'Mail Rules'];

const attributes = {
  ...Task.attributes,
  /** Shown in place of the task's own description. */
  taskDescription: Attributes.String({ modelKey: 'taskDescription' }),
  threadIds: Attributes.Collection({ modelKey: 'threadIds' }),
  messageIds: Attributes.Collection({ modelKey: 'messageIds' }),
  canBeUndone: Attributes.Boolean({ modelKey: 'canBeUndone' }),
};

/** What these tasks are also built with, in place of the ids. All of it belongs to one account. */
export interface MailToChange {
  readonly threads?: readonly Thread[];
  readonly messages?: readonly Message[];
}

export interface ChangeMailTask extends MembersOf<typeof attributes> {}

/** The base of the tasks that change conversations or messages, and that can be undone. */
export class ChangeMailTask extends Task {
  static override attributes = attributes;

  constructor(data: object = {}) {
    super(data);
    const { threads = [], messages = [] } = data as MailToChange;
    // Lists also hand on rows that stand for one message of a conversation.
    this.threadIds ??= [...new Set(threads.map(({ id }) => threadIdOfRow(id)))];
    this.messageIds ??= messages.map(({ id }) => id);
    this.accountId ??= (threads[0] ?? messages[0])?.accountId as string;
    this.canBeUndone ??= true;
  }

  override numberOfImpactedItems(): number {
    return this.threadIds.length || this.messageIds.length;
  }

  /** The same task as an undo. Each class turns its change around. */
  override createUndoTask(): this {
    if (this.isUndo) {
      throw new Error(
        'ChangeMailTask::createUndoTask Cannot create an undo task from an undo task.',
      );
    }
    const task = this.createIdenticalTask();
    task.isUndo = true;
    return task;
  }

  override onError(error: TaskError): void {
    if (WITHOUT_WISH.includes(this.source ?? '')) return;
    tellOfRefusedTask(this, error);
  }
}
