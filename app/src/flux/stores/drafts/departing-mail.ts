import { Message } from '../../models/message';
import { SEND_LATER, isHeld, scheduleOf } from '../../models/send-schedule';
import { SendDraftTask } from '../../tasks/send-draft-task';
import { DatabaseStore } from '../database-store';
import { TaskQueue } from '../task-queue';

const INTERVAL_MS = 500;

/** Resolves when all mail that the person has sent is out of this computer. */
export async function allMailHasLeft(): Promise<void> {
  // Where its schedule ends and its delivery begins, a message can be overlooked once.
  for (let isGone = false, wasGone = false; !wasGone || !isGone;) {
    wasGone = isGone;
    isGone = !(await isMailDeparting());
    await new Promise(resolve => setTimeout(resolve, INTERVAL_MS));
  }
}

async function isMailDeparting(): Promise<boolean> {
  if (TaskQueue.queue().some(task => task instanceof SendDraftTask)) return true;
  const { draft, pluginMetadata } = Message.attributes;
  const planned = await DatabaseStore.findAll<Message>(Message, [
    draft.equal(true),
    pluginMetadata.contains(SEND_LATER),
  ]);
  return planned.some(message => isHeld(scheduleOf(message)));
}
