import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { cachedFileFolder } from './bodies/cached-files';
import { forgetDamaged } from './damaged-state';
import type { MailDatabase } from './database/mail-database';
import { StoredDrafts } from './drafts/stored-drafts';
import { deleteMail, noteRemoval } from './modes/delete-mail';
import { SentMail } from './sending/sent-mail';
import { StateFile, stateFilePath } from './state-file';
import { stateTables } from './state-tables';

const STATE_FILE = /^drovan-(.+)\.state$/;
const KEPT_FOR = 30 * 86_400_000;
/** It may be bringing a last message to its recipients, and somebody waits for a window. */
const UNTIL_ENGINE_ENDS = 2000;

/**
 * Deletes what is kept for accounts that were removed long ago. An account may come back within
 * months, and its state file holds mail that nobody else has: only a settings file that can be read
 * and names other accounts proves that it is gone.
 */
export function forgetOldStates(configDir: string): void {
  const accountIds = configuredAccounts(configDir);
  if (!accountIds) return;
  for (const id of accountsWithState(configDir)) {
    const path = stateFilePath(configDir, id);
    if (accountIds.has(id) || Date.now() - statSync(path).mtimeMs < KEPT_FOR) continue;
    for (const ending of ['', '-wal', '-journal']) rmSync(path + ending, { force: true });
    // What the client has kept for an engine that never came.
    rmSync(join(configDir, `drovan-${id}.drafts`), { force: true });
    forgetDamaged(path);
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
  // Settings without any account were reset, and the accounts may come back.
  const isReset = accountIds.size === 0;
  const removed = isReset ? [] : [...withMail].filter(id => !accountIds.has(id));
  if (removed.length > 0) onFirst();
  for (const accountId of removed) {
    await withState(configDir, accountId, state => {
      noteRemoval(state);
      return deleteMail({ configDir, accountId, state, database });
    });
  }
  // With the only account the client has deleted the whole database, and asked no engine.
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
    const drafts = new StoredDrafts(state).all().map(({ draft }) => draft);
    const unsent = new SentMail(state).withoutCopy().flatMap(({ draft }) => draft ?? []);
    const files = [...drafts, ...unsent].flatMap(draft => draft.files);
    return [path, ...files.map(file => cachedFileFolder(configDir, file))];
  } finally {
    state.close();
  }
}

/** Fails on a full disk, say. The next start tries again, and this one must not fail over it. */
async function withState(
  configDir: string,
  accountId: string,
  work: (state: StateFile) => Promise<void> | void,
): Promise<void> {
  try {
    const path = stateFilePath(configDir, accountId);
    const state = await StateFile.open(path, stateTables, UNTIL_ENGINE_ENDS);
    try {
      await work(state);
    } finally {
      state.close();
    }
  } catch {}
}

function accountsWithState(configDir: string): string[] {
  return readdirSync(configDir).flatMap(name => STATE_FILE.exec(name)?.[1] ?? []);
}

function configuredAccounts(configDir: string): Set<string> | undefined {
  try {
    const config = JSON.parse(readFileSync(join(configDir, 'config.json'), 'utf8')) as {
      '*': { accounts: { id: string }[] };
    };
    return new Set(config['*'].accounts.map(({ id }) => id));
  } catch {
    return undefined;
  }
}
