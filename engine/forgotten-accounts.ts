import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { cachedFileFolder } from './bodies/cached-files';
import { forgetDamaged } from './damaged-state';
import type { MailDatabase } from './database/mail-database';
import { StoredDrafts } from './drafts/stored-drafts';
import type { FileJSON, TaskJSON } from './model-json';
import { deleteMail, noteRemoval } from './modes/delete-mail';
import { SentMail } from './sending/sent-mail';
import { StateFile, stateFilePath } from './state-file';
import { stateTables } from './state-tables';
import { StoredTasks } from './tasks/stored-tasks';

const STATE_FILE = /^drovan-(.+)\.state$/;
const KEPT_FOR = 30 * 86_400_000;
/** It may be bringing a last message to its recipients, and somebody waits for a window. */
const UNTIL_ENGINE_ENDS = 2000;

/**
 * Deletes what is kept for accounts that were removed long ago. An account may come back within
 * months, and its state file holds mail that nobody else has: only a settings file that can be read
 * and names other accounts proves that it is gone.
 */
export async function forgetOldStates(configDir: string, database: MailDatabase): Promise<void> {
  const accountIds = configuredAccounts(configDir);
  if (!accountIds) return;
  for (const id of accountsWithState(configDir)) {
    const path = stateFilePath(configDir, id);
    if (accountIds.has(id) || Date.now() - statSync(path).mtimeMs < KEPT_FOR) continue;
    const isDone = await withState(configDir, id, state => {
      const drafts = new StoredDrafts(state);
      const left = [...drafts.removed(), ...drafts.filesKeptLongEnough(Infinity)];
      const files = [...filesToSend(state), ...left.flatMap(({ files }) => files)];
      removeUnlisted(configDir, database, files);
    });
    if (!isDone) continue;
    for (const ending of ['', '-wal', '-journal']) rmSync(path + ending, { force: true });
    // The first is what the client has kept for an engine that never came.
    for (const ending of ['drafts', 'log', 'log.1']) {
      rmSync(join(configDir, `drovan-${id}.${ending}`), { force: true });
    }
    forgetDamaged(path);
  }
}

/** Deletes files that no message of another account lists. */
function removeUnlisted(
  configDir: string,
  database: MailDatabase,
  files: readonly FileJSON[],
): void {
  if (files.length === 0) return;
  const listed = database.all<{ id: string }>(
    `SELECT file.value ->> 'id' AS id FROM Message, json_each(data, '$.files') AS file
      WHERE file.value ->> 'id' IN (SELECT value FROM json_each(?))`,
    JSON.stringify(files.map(({ id }) => id)),
  );
  const isListed = new Set(listed.map(({ id }) => id));
  for (const file of files) {
    if (isListed.has(file.id)) continue;
    rmSync(cachedFileFolder(configDir, file), { recursive: true, force: true });
  }
}

/**
 * The program may have ended while an account was being removed. Its mail would still be found by every
 * search, and nobody could do anything with it. The rest is for its next engine, should it come back.
 */
export async function finishRemovals(
  configDir: string,
  database: MailDatabase,
  onFirst: () => void,
): Promise<void> {
  const accountIds = configuredAccounts(configDir);
  if (!accountIds) return;
  const withMail = new Set(
    database
      .all<{ accountId: string }>(
        'SELECT accountId FROM Folder UNION SELECT accountId FROM EngineFolder',
      )
      .map(({ accountId }) => accountId),
  );
  const beingRemoved = settings(configDir)?.accountsBeingRemoved?.map(({ id }) => id) ?? [];
  // Settings without any account were reset, and the accounts may come back.
  const isReset = accountIds.size === 0;
  const removed = [...withMail].filter(id =>
    isReset ? beingRemoved.includes(id) : !accountIds.has(id),
  );
  if (removed.length > 0) onFirst();
  for (const accountId of removed) {
    await withState(configDir, accountId, state => {
      noteRemoval(state);
      return deleteMail({ configDir, accountId, state, database });
    });
  }
  // The client could not delete the whole database any more, as it does with the only account. Until something else is
  // written there, the file would hold all texts.
  if (isReset && beingRemoved.length > 0) database.run('VACUUM');
  // The client has had their mail deleted, and with the only account the whole database.
  for (const accountId of accountsWithState(configDir)) {
    if (accountIds.has(accountId) || withMail.has(accountId)) continue;
    await withState(configDir, accountId, noteRemoval);
  }
}

/**
 * An account is taken out of a folder that holds nothing else, and may come back. Returns what no server has: the
 * state file and the files of drafts.
 */
export async function noteRemovedAccount(configDir: string, accountId: string): Promise<string[]> {
  const path = stateFilePath(configDir, accountId);
  const state = await StateFile.open(path, stateTables, UNTIL_ENGINE_ENDS);
  try {
    noteRemoval(state);
    return [path, ...filesToSend(state).map(file => cachedFileFolder(configDir, file))];
  } finally {
    state.close();
  }
}

/** Of what no server has, or nobody has got yet. */
function filesToSend(state: StateFile): FileJSON[] {
  const drafts = new StoredDrafts(state).all().map(({ draft }) => draft);
  const unsent = new SentMail(state).withoutCopy().flatMap(({ draft }) => draft ?? []);
  const waiting = new StoredTasks(state).unfinished().flatMap(({ task }) => draftIn(task) ?? []);
  return [...drafts, ...unsent, ...waiting].flatMap(({ files = [] }) => files);
}

const draftIn = ({ draft }: TaskJSON) => draft as { files?: readonly FileJSON[] } | undefined;

/** False on a full disk, say. The next start tries again, and this one must not fail over it. */
async function withState(
  configDir: string,
  accountId: string,
  work: (state: StateFile) => Promise<void> | void,
): Promise<boolean> {
  try {
    const path = stateFilePath(configDir, accountId);
    const state = await StateFile.open(path, stateTables, UNTIL_ENGINE_ENDS);
    try {
      await work(state);
    } finally {
      state.close();
    }
    return true;
  } catch {
    return false;
  }
}

function accountsWithState(configDir: string): string[] {
  return readdirSync(configDir).flatMap(name => STATE_FILE.exec(name)?.[1] ?? []);
}

function configuredAccounts(configDir: string): Set<string> | undefined {
  const { accounts } = settings(configDir) ?? {};
  return accounts && new Set(accounts.map(({ id }) => id));
}

type AccountSettings = Readonly<Record<'accounts' | 'accountsBeingRemoved', { id: string }[]>>;

/** Undefined when they cannot be read. */
function settings(configDir: string): Partial<AccountSettings> | undefined {
  try {
    const text = readFileSync(join(configDir, 'config.json'), 'utf8');
    return (JSON.parse(text) as { '*': Partial<AccountSettings> })['*'];
  } catch {
    return undefined;
  }
}
