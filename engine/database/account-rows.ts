import { buildUnpersistStatements } from '../../app/src/flux/models/database-rows';
import type { MessageJSON, ModelJSON } from '../model-json';
import type { MailDatabase } from './mail-database';
import { privateRowsOfAccount } from './private-tables';
import { inSmallSteps } from './small-steps';
import { classOfTable, type TableName } from './tables';

const ROWS_PER_STEP = 200;

const tablesWithAccounts: readonly TableName[] = [
  'Message',
  'Thread',
  'Folder',
  'Label',
  'Task',
  'Contact',
  'ContactBook',
  'ContactGroup',
  'Calendar',
  'Event',
  'Todo',
];

/**
 * Deletes everything of one account, step by step: the engines of the other accounts go on writing.
 * `beforeRemoving` hears of the messages while their rows still exist.
 */
export async function removeAccountRows(
  database: MailDatabase,
  accountId: string,
  beforeRemoving: (messages: readonly MessageJSON[]) => void,
): Promise<void> {
  await removeSearchRows(database, accountId);
  for (const table of tablesWithAccounts) {
    for (;;) {
      const rows = database
        .all<{ data: string }>(
          `SELECT data FROM \`${table}\` WHERE accountId = ? LIMIT ${ROWS_PER_STEP}`,
          accountId,
        )
        .map(({ data }) => JSON.parse(data) as ModelJSON);
      if (rows.length === 0) break;
      if (table === 'Message') beforeRemoving(rows as MessageJSON[]);
      database.write(() => removeRows(database, table, rows));
      await new Promise(resolve => setImmediate(resolve));
    }
  }
  database.write(() => {
    for (const [table, ofAccount] of Object.entries(privateRowsOfAccount)) {
      database.run(`DELETE FROM ${table} WHERE ${ofAccount}`, accountId);
    }
  });
}

async function removeSearchRows(database: MailDatabase, accountId: string): Promise<void> {
  database.run(
    'DELETE FROM ContactSearch WHERE content_id IN (SELECT id FROM Contact WHERE accountId = ?)',
    accountId,
  );
  const rows = database.all<{ threadId: string; rowNumber: number }>(
    'SELECT threadId, rowNumber FROM EngineSearchRow WHERE accountId = ?',
    accountId,
  );
  await inSmallSteps(rows, next => {
    database.write(() => {
      for (let row = next(); row; row = next()) {
        database.run('DELETE FROM ThreadSearch WHERE rowid = ?', row.rowNumber);
        database.run('DELETE FROM EngineSearchRow WHERE threadId = ?', row.threadId);
      }
    }, false);
  });
}

function removeRows(database: MailDatabase, table: TableName, rows: readonly ModelJSON[]): void {
  const jsons = rows.map(row => ({ ...row }));
  for (const { sql, values } of buildUnpersistStatements(classOfTable(table), jsons).statements) {
    database.run(sql, ...values);
  }
  if (table !== 'Folder' && table !== 'Label') return;
  for (const { id } of rows) database.run('DELETE FROM ThreadCounts WHERE categoryId = ?', id);
}
