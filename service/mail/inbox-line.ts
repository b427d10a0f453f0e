import type { FolderJSON } from '../../engine/model-json';
import type { EngineLine } from './published-lines';
import type { MailboxEngine } from './mailbox-engine';

/** A line that changes nothing, for clients that wait for a first one. None before there are folders. */
export function inboxLine({ database }: MailboxEngine): EngineLine | undefined {
  const inbox = database.folders<FolderJSON>().find(({ role }) => role === 'inbox');
  return inbox && { type: 'persist', modelClass: 'Folder', modelJSONs: [inbox] };
}
