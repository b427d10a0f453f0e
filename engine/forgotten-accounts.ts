import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { forgetDamaged } from './damaged-state';
import type { MailDatabase } from './database/mail-database';
import { deleteMail } from './modes/delete-mail';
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
  for (const name of readdirSync(configDir)) {
    const id = STATE_FILE.exec(name)?.[1];
    const path = join(configDir, name);
    if (!id || accountIds.has(id) || Date.now() - statSync(path).mtimeMs < KEPT_FOR) continue;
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
  // Settings without any account were reset, and the accounts may come back.
  if (!accountIds?.size) return;
  const removed = database
    .all<{ accountId: string }>(
      'SELECT accountId FROM Folder UNION SELECT accountId FROM EngineFolder',
    )
    .filter(({ accountId }) => !accountIds.has(accountId));
  if (removed.length > 0) onFirst();
  for (const { accountId } of removed) {
    const path = stateFilePath(configDir, accountId);
    try {
      const state = await StateFile.open(path, stateTables, UNTIL_ENGINE_ENDS);
      try {
        await deleteMail({ configDir, accountId, state, database });
      } finally {
        state.close();
      }
    } catch {
      // On a full disk, say. The next start tries again, and this one must not fail over it.
    }
  }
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
