/**
 * Drafts that are to go from the hosted service, however long it cannot be reached. Forgotten, they would
 * come back with the next snapshot, and show an old text beside the new one.
 */
import type { Message } from '../../flux/models/message';
import { DestroyDraftTask } from '../../flux/tasks/destroy-draft-task';
import type { BrowserDatabase } from '../browser-database';
import { isUndelivered } from './local-drafts';
import { DISCARDED, notesBeginning, removeNote, writeNote } from './replica-notes';

type Discards = Pick<DestroyDraftTask, 'accountId' | 'messageIds'>;

/**
 * By the keys of their notes. Each has the Message-ID under which the draft goes on in another account, or
 * nothing. Its files are still in the former one: the copy there stays until the service has the new one.
 */
const discarded = new Map<string, string>();

const keysOf = ({ accountId, messageIds }: Discards) =>
  messageIds.map(id => `${DISCARDED}${accountId}.${id}`);

export async function noteDiscards(
  webDb: BrowserDatabase,
  discards: Discards,
  movedAs = '',
): Promise<void> {
  const unknown = keysOf(discards).filter(key => !discarded.has(key));
  for (const key of unknown) discarded.set(key, movedAs);
  await Promise.all(unknown.map(key => writeNote(webDb, key, movedAs)));
}

/** Whether the drafts are still to go. */
export function areDiscarded(discards: Discards): boolean {
  return keysOf(discards).some(key => discarded.has(key));
}

export function forgetDiscards(webDb: BrowserDatabase, discards: Discards): Promise<void> {
  return forget(webDb, keysOf(discards));
}

/** The draft lies in an account that it had moved on from. */
export function keepReturned(
  webDb: BrowserDatabase,
  { accountId, headerMessageId }: Pick<Message, 'accountId' | 'headerMessageId'>,
): Promise<void> {
  const former = [...discarded].filter(
    ([key, movedAs]) => movedAs === headerMessageId && key.startsWith(`${DISCARDED}${accountId}.`),
  );
  return forget(
    webDb,
    former.map(([key]) => key),
  );
}

async function forget(webDb: BrowserDatabase, keys: readonly string[]): Promise<void> {
  for (const key of keys) discarded.delete(key);
  await Promise.all(keys.map(key => removeNote(webDb, key)));
}

/** Those of all accounts that can go now, also when they were discarded in an earlier page. */
export async function discardsToRepeat(
  webDb: BrowserDatabase,
): Promise<readonly DestroyDraftTask[]> {
  for (const { key, value } of await notesBeginning(webDb, DISCARDED)) discarded.set(key, value);
  return [...discarded]
    .filter(([, movedAs]) => !isUndelivered(movedAs))
    .map(([key]) => {
      const [accountId = '', ...id] = key.slice(DISCARDED.length).split('.');
      return new DestroyDraftTask({ accountId, messageIds: [id.join('.')] });
    });
}
