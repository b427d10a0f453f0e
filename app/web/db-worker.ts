/** Keeps the page's copy of the mail. It runs on a thread of its own, since only there files can be used. */
import init from '@sqlite.org/sqlite-wasm';
import type {
  ReplicaOperations,
  ReplicaRequest,
  ReplicaRow,
  ReplicaStatement,
} from '../src/services/replica-worker';
import type { FilePool, OpenDatabase } from './file-pool';
import { deleteReplicaFile, openReplicaFile } from './replica-files';

type Work = {
  [Name in keyof ReplicaOperations]: (
    told: ReplicaOperations[Name]['told'],
  ) => ReplicaOperations[Name]['gives'] | Promise<ReplicaOperations[Name]['gives']>;
};
type Sqlite = Awaited<ReturnType<typeof init>>;
type Statement = ReturnType<OpenDatabase['prepare']>;

let opened: OpenDatabase | undefined;
let pool: FilePool | undefined;
let openedName = '';
let persistent = false;

const work: Work = {
  async open({ dbName }) {
    openedName = dbName;
    const sqlite = await loadSqlite();
    try {
      ({ pool, database: opened } = await openReplicaFile(sqlite, dbName));
      persistent = true;
    } catch (error) {
      const reason = (error as Error).message;
      console.warn(
        '[sqlite] OPFS unavailable after retries, in-memory (data will not persist):',
        reason,
      );
      opened = new sqlite.oo1.DB(':memory:');
    }
    return persistent;
  },

  exec({ sql }) {
    database().exec(sql);
    return null;
  },

  all: ({ sql, values }) => withStatement(sql, statement => rowsOf(bound(statement, values))),

  run({ sql, values }) {
    withStatement(sql, statement => bound(statement, values).step());
    return database().changes();
  },

  batch: ({ statements }) => runAll(statements),

  async wipe() {
    try {
      opened?.close();
    } catch {
      // Its file is about to go anyway.
    }
    opened = undefined;
    const files = pool;
    pool = undefined;
    if (!files) return false;
    await deleteReplicaFile(files, openedName);
    return true;
  },
};

function loadSqlite(): Promise<Sqlite> {
  return new Promise((resolve, reject) => {
    // It tells in no other way that its file did not come.
    addEventListener('unhandledrejection', ({ reason }) => reject(reason), { once: true });
    init({
      print: () => {},
      printErr: text => console.error('[sqlite]', text),
    }).then(resolve, reject);
  });
}

function database(): OpenDatabase {
  if (!opened) throw new Error('The replica is not open');
  return opened;
}

function withStatement<T>(sql: string, use: (statement: Statement) => T): T {
  const statement = database().prepare(sql);
  try {
    return use(statement);
  } finally {
    statement.finalize();
  }
}

function bound(statement: Statement, values: readonly unknown[] = []): Statement {
  if (values.length > 0) statement.bind(values.map(value => value ?? null) as never);
  return statement;
}

function rowsOf(statement: Statement): ReplicaRow[] {
  const names = statement.getColumnNames();
  const rows: ReplicaRow[] = [];
  while (statement.step()) {
    const row: ReplicaRow = {};
    names.forEach((name, index) => (row[name] = statement.get(index)));
    rows.push(row);
  }
  return rows;
}

/** Neighbours of the same text share one prepared statement. */
function runAll(statements: readonly ReplicaStatement[]): number {
  let changes = 0;
  let prepared: { sql: string; statement: Statement } | undefined;
  try {
    for (const { sql, values } of statements) {
      if (sql !== prepared?.sql) {
        prepared?.statement.finalize();
        prepared = undefined;
        prepared = { sql, statement: database().prepare(sql) };
      }
      const { statement } = prepared;
      bound(statement, values).step();
      changes += database().changes();
      statement.reset(true);
    }
  } finally {
    prepared?.statement.finalize();
  }
  return changes;
}

const page = self as unknown as Pick<Worker, 'postMessage' | 'addEventListener'>;

page.addEventListener('message', async ({ data }: MessageEvent<ReplicaRequest>) => {
  const { id, op } = data;
  try {
    if (!Object.hasOwn(work, op)) throw new Error(`unknown op ${op}`);
    const result = await work[op](data as never);
    page.postMessage({ id, ok: true, result, persistent });
  } catch (error) {
    page.postMessage({ id, ok: false, error: (error as Error).message });
  }
});
