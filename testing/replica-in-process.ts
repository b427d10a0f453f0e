import type { ReplicaRow, ReplicaStatement } from '../app/src/services/replica-worker';
import type { BrowserDatabase } from '../app/src/services/browser-database';
import { browserSchemaStatements } from '../app/src/services/browser-schema';
import type { ModelDatabase } from './model-database';

/** A replica in a database file of this process, for what writes to it. The worker has tests of its own. */
export function replicaIn({ sqlite }: ModelDatabase): BrowserDatabase {
  for (const statement of browserSchemaStatements()) sqlite.exec(statement);
  const run = ({ sql, values = [] }: ReplicaStatement) =>
    sqlite.prepare(sql).run(...values).changes;
  return {
    persistent: true,
    damage: new Promise(() => {}),
    all: async (sql, values = []) => sqlite.prepare(sql).all(...values) as ReplicaRow[],
    run: async (sql, values = []) => ({ changes: run({ sql, values }) }),
    batch: async statements => ({
      changes: statements.reduce((sum, statement) => sum + run(statement), 0),
    }),
    exec: async sql => void sqlite.exec(sql),
    close: () => {},
    wipe: async () => false,
  };
}
