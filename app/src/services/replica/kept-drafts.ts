import { statementsForDelta, type Statement } from '../../flux/models/database-rows';
import type { BrowserDatabase } from '../browser-database';
import { DISCARDED, draftsOnlyHere, notesBeginning, noteStatement, WRITTEN } from './replica-notes';

/**
 * What the hosted service may not have, for a replica that takes the place of this one: the drafts of this
 * browser, and the notes that have them delivered, or others deleted, and events and contacts saved. Whatever
 * cannot be read is left out.
 */
export async function statementsForKeptDrafts(
  replica: BrowserDatabase,
): Promise<readonly Statement[]> {
  const statements: Statement[] = [];
  for (const { key, save, id, data } of await draftsOnlyHere(replica)) {
    const bodies = await replica
      .all('SELECT value FROM MessageBody WHERE id = ?', [id])
      .catch(() => []);
    const draft = { ...JSON.parse(data as string), body: bodies[0]?.['value'] };
    const line = { type: 'persist', modelClass: 'Message', modelJSONs: [draft] } as const;
    statements.push(...statementsForDelta(line).statements);
    statements.push(noteStatement(key as string, save as string));
  }
  for (const beginning of [DISCARDED, WRITTEN]) {
    const notes = await notesBeginning(replica, beginning);
    statements.push(...notes.map(({ key, value }) => noteStatement(key, value)));
  }
  return statements;
}
