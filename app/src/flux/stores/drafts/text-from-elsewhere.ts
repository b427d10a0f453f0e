import { MESSAGE_ID_DOMAIN } from '../../../config/service-addresses';
import { isBrowser } from '../../../platform/current-platform';
import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { NOT_SCHEDULED, SEND_LATER } from '../../models/send-schedule';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { browserDraftId } from './browser-draft-id';

/** Saves come back from the sync engine, some of them after a newer one has begun. */
const REMEMBERED = 10;

/** The texts of a draft that a window has shown or saved. Any other was written elsewhere. */
export class KnownTexts {
  private readonly texts: string[] = [];

  add(text: string): void {
    if (!this.has(text)) this.texts.push(text);
    if (this.texts.length > REMEMBERED) this.texts.shift();
  }

  has(text: string): boolean {
    return this.texts.includes(text);
  }
}

/**
 * Makes a draft of its own of what another computer has written, while somebody goes on here with an
 * older text: the next save of that would take its place everywhere.
 *
 * @returns the task that saves it
 */
export function keepBeside(saved: Message, headerMessageId?: string): SyncbackDraftTask {
  const task = savingBeside(saved, headerMessageId);
  Actions.queueTask(task);
  return task;
}

/** Saves the same as another draft. */
export function savingBeside(
  saved: Message,
  headerMessageId = `${crypto.randomUUID().toUpperCase()}@${MESSAGE_ID_DOMAIN}`,
): SyncbackDraftTask {
  const draft = saved.clone();
  for (const name of ['id', 'version', 'folder'] as const) delete (draft as Partial<Message>)[name];
  Object.assign(draft, {
    ...(isBrowser() && { id: browserDraftId(headerMessageId) }),
    ...{ version: 0, headerMessageId },
    pluginMetadata: [],
  });
  // It must not leave by itself. A device that was to send the former one would take this for its correction.
  draft.directlyAttachMetadata(SEND_LATER, NOT_SCHEDULED);
  return new SyncbackDraftTask({ draft });
}
