import { rmSync } from 'node:fs';
import { cachedFileFolder } from '../bodies/cached-files';
import { removeAccountRows } from '../database/account-rows';
import type { MailDatabase } from '../database/mail-database';
import { StoredDrafts } from '../drafts/stored-drafts';
import type { FileJSON } from '../model-json';
import { SentMail } from '../sending/sent-mail';
import type { StateFile } from '../state-file';

/** Holds a row for as long as an account's mail is being forgotten, and one for each reason. */
export const forgettingTables: readonly string[] = [
  'CREATE TABLE IF NOT EXISTS Forgetting (isUnfinished INTEGER PRIMARY KEY)',
];
const [RESET, REMOVAL] = [1, 2];

export interface StoredMail {
  readonly configDir: string;
  readonly accountId: string;
  readonly state: StateFile;
  readonly database: MailDatabase;
}

/** Should the account come back, its next engine has more to forget (`forget-mail.ts`). */
export function noteRemoval(state: StateFile): void {
  state.run('INSERT OR IGNORE INTO Forgetting (isUnfinished) VALUES (?)', REMOVAL);
}

export function wasRemoved(state: StateFile): boolean {
  return !!state.get('SELECT 1 FROM Forgetting WHERE isUnfinished = ?', REMOVAL);
}

/**
 * Deletes what the database and the disk hold of an account's mail, but no file that is still to be sent.
 */
export async function deleteMail(mail: StoredMail): Promise<void> {
  const { configDir, accountId, state, database } = mail;
  state.run('INSERT OR IGNORE INTO Forgetting (isUnfinished) VALUES (?)', RESET);
  const unsent = new SentMail(state).withoutCopy().flatMap(({ draft }) => draft?.files ?? []);
  const stillNeeded = new Set(
    [...unsent, ...filesOfOtherDrafts(database, accountId)].map(({ id }) => id),
  );
  const drafts = new StoredDrafts(state);
  await removeAccountRows(database, accountId, messages => {
    for (const { draft, files, hMsgId: headerMessageId, threadId } of messages) {
      // Those that no server has seen exist only here, and nobody else remembers the others.
      if (draft) drafts.keepFiles({ headerMessageId, threadId, files });
      for (const file of draft ? [] : files) {
        if (stillNeeded.has(file.id)) continue;
        rmSync(cachedFileFolder(configDir, file), { recursive: true, force: true });
      }
    }
  });
}

/** People also forward mail from another address, or choose one for a draft later. */
function filesOfOtherDrafts(database: MailDatabase, accountId: string): FileJSON[] {
  return database
    .all<{ files: string }>(
      "SELECT data ->> 'files' AS files FROM Message WHERE draft != 0 AND accountId != ?",
      accountId,
    )
    .flatMap(({ files }) => JSON.parse(files) as FileJSON[]);
}
