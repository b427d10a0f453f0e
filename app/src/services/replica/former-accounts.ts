import type { BrowserDatabase } from '../browser-database';
import { notesBeginning, removalOf, WRITTEN } from './replica-notes';
import { beginSweep, deleteMissing, endStatement, SWEPT_CLASSES } from './snapshot-sweep';
import { writeInTurn } from './write-queue';

/**
 * Deletes the mail of mailboxes that the person no longer has. Its people and events would go on showing
 * among those of the others.
 */
export async function removeFormerAccounts(
  webDb: BrowserDatabase,
  presentIds: readonly string[],
): Promise<void> {
  for (const row of await webDb.all('SELECT DISTINCT accountId FROM Folder')) {
    const accountId = row['accountId'] as string;
    if (!presentIds.includes(accountId)) await removeAccount(webDb, accountId);
  }
}

async function removeAccount(webDb: BrowserDatabase, accountId: string): Promise<void> {
  // First: a mailbox that comes back would otherwise go on from there, without its mail.
  const notes = ['cursor', 'snapshot.after', 'search.dirty'];
  const removals = notes.map(name => removalOf(`${name}.${accountId}`));
  const written = await notesBeginning(webDb, `${WRITTEN}${accountId}.`);
  removals.push(...written.map(({ key }) => removalOf(key)));
  const tasks = { sql: 'DELETE FROM Task WHERE accountId = ?', values: [accountId] };
  await writeInTurn(webDb, () => webDb.batch([...removals, tasks]));
  await beginSweep(webDb, accountId);
  for (const modelClass of SWEPT_CLASSES) await deleteMissing(webDb, accountId, modelClass);
  await writeInTurn(webDb, () => webDb.batch([endStatement(accountId)]));
}
