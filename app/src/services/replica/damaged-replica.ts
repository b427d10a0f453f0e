import { prepareToLeave } from '../../environment/browser/page-leaving';
import { openReplicaAnew, type BrowserDatabase } from '../browser-database';
import { ensureBrowserSchema } from '../browser-schema';
import type { ReplicaRow, ReplicaStatement } from '../replica-worker';

const REPLACED_AT = 'quenby.replica-replaced';
/** A disk that damages every file would have the mail come again and again. */
const NOT_AGAIN_FOR_MS = 10 * 60_000;

/** What the service may not have: the drafts of this browser, and the notes that say so. */
const OWN_ROWS = {
  _quenby_meta: "SELECT * FROM _quenby_meta WHERE key LIKE 'draft.%'",
  Message: `SELECT Message.* FROM Message JOIN _quenby_meta
    ON key = 'draft.' || accountId || '.' || headerMessageId WHERE draft`,
  MessageBody: `SELECT MessageBody.* FROM MessageBody JOIN Message USING (id) JOIN _quenby_meta
    ON key = 'draft.' || accountId || '.' || headerMessageId WHERE draft`,
};

/** Puts a new one in the place of a replica whose file turns out to be damaged, and loads the page again. */
export async function replaceWhenDamaged(replica: BrowserDatabase): Promise<void> {
  const { message } = await replica.damage;
  if (Date.now() - Number(sessionStorage.getItem(REPLACED_AT)) < NOT_AGAIN_FOR_MS) return;
  console.warn('[quenby] the copy of the mail is damaged, fetching it anew:', message);
  sessionStorage.setItem(REPLACED_AT, String(Date.now()));
  await prepareToLeave();
  const statements: ReplicaStatement[] = [];
  for (const [table, sql] of Object.entries(OWN_ROWS)) {
    // Whatever can still be read.
    const rows = await replica.all(sql).catch(() => []);
    statements.push(...rows.map(row => insertStatement(table, row)));
  }
  await replica.wipe();
  const fresh = await openReplicaAnew();
  await ensureBrowserSchema(fresh);
  await fresh.batch(statements);
  fresh.close();
  location.reload();
}

function insertStatement(table: string, row: ReplicaRow): ReplicaStatement {
  const names = Object.keys(row);
  const marks = names.map(() => '?').join(', ');
  return {
    sql: `INSERT OR REPLACE INTO \`${table}\` (\`${names.join('`, `')}\`) VALUES (${marks})`,
    values: Object.values(row),
  };
}
