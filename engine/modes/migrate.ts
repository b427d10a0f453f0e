import { writeSync } from 'node:fs';
import { MailDatabase } from '../database/mail-database';
import { migrate as migrateDatabase } from '../database/migrate';
import { finishRemovals, forgetOldStates } from '../forgotten-accounts';
import type { Mode } from './run';

/** Engines of a client that has crashed may still be writing. */
const PATIENCE = 30_000;

/** Brings the local database up to date, before any window opens it. */
export const migrate: Mode = async ({ configDir }) => {
  const database = MailDatabase.open(configDir, { patience: PATIENCE });
  const tell = (text: string) => void writeSync(1, `${text}\n`);
  try {
    migrateDatabase(database, tell);
    await finishRemovals(configDir, database, () => tell('running migration'));
    await forgetOldStates(configDir, database);
  } finally {
    database.close();
  }
  return {};
};
