import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { forgetDamaged } from './damaged-state';

const STATE_FILE = /^drovan-(.+)\.state$/;
const KEPT_FOR = 30 * 86_400_000;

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
