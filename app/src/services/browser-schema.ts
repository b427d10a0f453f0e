import { accessStatements, schemaStatements } from '../flux/models/database-schema';
import { modelClasses } from '../flux/models/model-classes';
import { Task } from '../flux/tasks/task';
import type { BrowserDatabase } from './browser-database';

/** What the replica keeps about itself: how far each account's mail has come. */
const META_TABLE = 'CREATE TABLE IF NOT EXISTS _quenby_meta (key TEXT PRIMARY KEY, value TEXT)';

/** What a snapshot of an account has not brought yet of all that lay here before it. */
const MISSING_TABLE = `CREATE TABLE IF NOT EXISTS _quenby_missing (
  accountId TEXT,
  modelClass TEXT,
  id TEXT,
  PRIMARY KEY (accountId, modelClass, id)
) WITHOUT ROWID`;

/** Creates whatever the replica lacks of the tables that the client's queries name. */
export function browserSchemaStatements(): readonly string[] {
  return [
    ...schemaStatements([...modelClasses, Task]),
    ...accessStatements,
    META_TABLE,
    MISSING_TABLE,
  ];
}

export async function ensureBrowserSchema(replica: BrowserDatabase): Promise<void> {
  // Each by itself would wait for the disk.
  await replica.exec(`BEGIN; ${browserSchemaStatements().join(';\n')}; COMMIT`);
}
