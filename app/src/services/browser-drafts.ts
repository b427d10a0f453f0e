import type { Message } from '../flux/models/message';

/** What the browser build does with drafts beside its tasks. It has no copy of the mail yet. */

/** Whether the draft is in the browser's copy of the mail now. */
export async function writeDraftToReplica(_draft: Message): Promise<boolean> {
  return false;
}

export async function removeDraftFromReplica(_draftId: string): Promise<void> {}
