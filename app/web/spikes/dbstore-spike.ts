/** Proves that the store through which the whole client asks runs on the replica. */
import type { AppEnvironment } from '../../src/global/app-env';
import { openDatabaseStore } from './foundation';
import { out, prove } from './verdict';

const ROWS = 500;
/**
 * The rows hold 0 to 499, so the sum is 499 * 500 / 2 = 124,750.
 */
const SUM = ((ROWS - 1) * ROWS) / 2;

/** No more than the store reads while it loads and opens. */
function installLeastEnvironment() {
  // Takes a name and gives back a reporter that puts it before whatever it is told, as in
  // [AppEnv.errorLogger.reportError].
  const warn =
    (name: string) =>
    (...told: unknown[]) =>
      console.warn(`[AppEnv.${name}]`, ...told);
  globalThis.AppEnv = {
    getConfigDirPath: () => '/quenby',
    inSpecMode: () => false,
    inDevMode: () => false,
    reportError: warn('reportError'),
    errorLogger: { reportError: warn('errorLogger.reportError') },
  } as unknown as AppEnvironment;
}

void prove({ name: 'DBSTORE', record: '__DBSTORE_SPIKE' }, async () => {
  // Has to come first: openDatabaseStore imports the store's module, which reads AppEnv while it
  // loads.
  installLeastEnvironment();
  const store = await openDatabaseStore();
  out('DatabaseStore opened in the browser (OPFS worker connection)', 'ok');
  const ask = async (sql: string, values: readonly unknown[] = [], isBackground = false) =>
    (await store._query(sql, values, isBackground)) as readonly Record<string, unknown>[];

  await ask('CREATE TABLE IF NOT EXISTS probe (id TEXT PRIMARY KEY, n INTEGER)');
  // The table may be left from an earlier run. Emptying it keeps p0 to p499 from colliding with
  // the primary key, and keeps old rows out of the count and the sum.
  await ask('DELETE FROM probe');
  for (let i = 0; i < ROWS; i++) {
    await ask('INSERT INTO probe (id, n) VALUES (?, ?)', [`p${i}`, i]);
  }
  out(`inserted ${ROWS} rows through DatabaseStore._query`, 'ok');

  const [found] = await ask('SELECT COUNT(*) AS count, SUM(n) AS sum FROM probe');
  const { count, sum } = found!;
  // Compared strictly, so numbers that came back as strings would fail as well.
  if (count !== ROWS || sum !== SUM) {
    throw new Error(`aggregate wrong: count=${count} sum=${sum} (expected ${ROWS} / ${SUM})`);
  }
  out(`SELECT through DatabaseStore: count=${count}, sum=${sum} (correct)`, 'ok');

  // The last argument asks for a background query. Row p42 was inserted with n = 42; if no row
  // comes back, bg is undefined and the check below fails.
  const rows = await ask('SELECT n FROM probe WHERE id = ?', ['p42'], true);
  const bg = rows[0]?.['n'];
  if (bg !== 42) throw new Error(`background query wrong: ${JSON.stringify(rows)}`);
  out('background query (no fork in browser) returned the right row', 'ok');
  return {
    status: 'PASS — the real DatabaseStore runs and queries through OPFS',
    result: { count, sum, bg },
  };
});
