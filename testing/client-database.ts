import { MailDatabase } from '../engine/database/mail-database';
import { migrate } from '../engine/database/migrate';
import { ModelDatabase } from './model-database';

/** The database of a client that has not started yet. One that no engine has made would be emptied at its start. */
export function newClientDatabase(configDir: string): ModelDatabase {
  const database = MailDatabase.open(configDir);
  migrate(database, () => undefined);
  database.close();
  return new ModelDatabase(configDir);
}
