import type { Message } from '../../models/message';
import { NOT_SCHEDULED, SEND_LATER } from '../../models/send-schedule';
import { isOwnMessageId } from '../../models/utils/own-message-id';
import { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { messageIdOfNewDraft } from './colleagues-drafts';
import { newDraftId } from './new-draft-id';

/** Saves what a draft says as another draft. */
export function savingBeside(saved: Message, headerMessageId = newIdFor(saved)): SyncbackDraftTask {
  const draft = saved.clone();
  delete (draft as Partial<Message>).folder;
  const id = newDraftId(headerMessageId);
  Object.assign(draft, { id, headerMessageId, version: 0, pluginMetadata: [] });
  // It must not leave by itself. A device that was to send the former one would take this for its correction.
  draft.directlyAttachMetadata(SEND_LATER, NOT_SCHEDULED);
  return new SyncbackDraftTask({ draft });
}

/** It still tells when another mail program has begun the draft. */
function newIdFor({ headerMessageId }: Message): string {
  const id = messageIdOfNewDraft();
  if (isOwnMessageId(headerMessageId)) return id;
  return id.replace(/@.*/, /@.*/.exec(headerMessageId)?.[0] ?? '');
}
