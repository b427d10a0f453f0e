/** Proves that a mailbox comes into the replica whole, also in several attempts, and stays findable. */
import { rootURLForServer } from '../../src/config/service-root';
import type { BrowserDatabase } from '../../src/services/browser-database';
import { ensureBrowserSchema } from '../../src/services/browser-schema';
import { installEnvironment, loadExports, openDatabaseStore } from './foundation';
import { persist } from './seeded-mail';
import { out, setStatus } from './verdict';

const TABLES = ['Thread', 'Message', 'MessageBody', 'Folder', 'Contact', 'ThreadSearch'] as const;
/**
 * A reset empties two tables more than the result counts.
 */
const EMPTIED_TABLES = [...TABLES, 'ContactSearch', '_quenby_meta'];

const PROBE_THREAD = 't:live-check';
const PROBE_MESSAGE = 'm:live-check';
/** Newer than all mail. */
const PROBE_DATE = 2_100_000_000;

/**
 * Each value falls back with `||`, so a parameter that is present but empty, as in `?api=`, also
 * gets the default.
 */
const given = new URLSearchParams(location.search);
const api = given.get('api') || 'http://127.0.0.1:8400';
const accountId = given.get('aid') || 'acct-test00000000';
const personKey = given.get('person') || 'bootstrap-spike';

/** The address can name any server: whoever has signed in on this site must not be known there. */
function askRelayAsNobody(): void {
  const service = `${rootURLForServer('identity')}/`;
  // The browser's own function is kept before it is replaced, or the replacement would call itself
  // without end. It is bound because `fetch` refuses to run on a `this` other than the window.
  const ask = window.fetch.bind(window);
  window.fetch = (input, options = {}) => {
    if (typeof input !== 'string' || !input.startsWith(service)) return ask(input, options);
    // Copying into `Headers` keeps what the caller had set, and `set` replaces an existing
    // Authorization whatever its capitals.
    const headers = new Headers(options.headers);
    headers.set('Authorization', `Basic ${btoa('placeholder:')}`);
    return ask(`${api}/${input.slice(service.length)}`, { ...options, headers });
  };
}

async function run(): Promise<object> {
  const account = { id: accountId, emailAddress: 'seed@kestova.example', name: 'Seed' };
  await installEnvironment(personKey, account);
  const webDb = (await openDatabaseStore())._webDb!;
  await ensureBrowserSchema(webDb);
  loadExports();
  // This has to be in place before `fill`, whose requests would otherwise go to the configured
  // service with the visitor's own credentials.
  askRelayAsNobody();
  if (given.get('reset')) {
    // SQL cannot bind a table name as a parameter, so the names come from the fixed list above and
    // never from the address.
    for (const table of EMPTIED_TABLES) await webDb.run(`DELETE FROM ${table}`);
    out('replica reset', 'ok');
  }

  const filled = await fill(webDb);
  // A probe that throws counts as three failures instead of ending the run, so the result of the
  // fill is still told.
  const probed = await probeLivePath(webDb).catch(error => {
    out(`live delta path threw: ${error.message}`, 'fail');
    return { liveOk: false, bodyLanded: false, bodyReadBack: false };
  });
  // Counted after the probe, so the thread and message it has written are among the numbers.
  const counts = await Promise.all(TABLES.map(table => countOf(webDb, table)));
  const [threads, messages, bodies, folders, contacts, threadSearch] = counts;
  const rows = { threads, messages, folders, contacts, bodies, threadSearch };
  return { ...probed, ...filled, ...rows };
}

/** As the client does it when it has no mail yet. */
async function fill(webDb: BrowserDatabase) {
  const snapshot = await import('../../src/services/replica/snapshot');
  const { sweepAccountAfterSnapshot } = await import('../../src/services/replica/snapshot-sweep');
  // Null means that nothing was left half done. Anything else is handed to
  // `bootstrapFromSnapshot`, which is how an attempt that was broken off goes on when the page is
  // loaded again.
  const after = await snapshot.unfinishedBootstrap(webDb, accountId);
  out(`unfinished bootstrap on entry: ${after !== null}`);
  const begin = performance.now();
  const sinceBegin = () => Math.round(performance.now() - begin);
  // Stays -1 in the result if `onReady` is never called.
  let readyAt = -1;
  const cursor = await snapshot.bootstrapFromSnapshot(webDb, accountId, after, {
    onReady() {
      readyAt = sinceBegin();
      out(`ready to show after ${readyAt}ms`, 'ok');
    },
  });
  const elapsed = sinceBegin();
  const complete = cursor !== null;
  // Without a cursor the snapshot did not come to its end, and none of these steps may run.
  // `finishBootstrap` follows the sweep, so if the sweep throws, the bootstrap has not been
  // declared finished.
  if (complete) {
    await sweepAccountAfterSnapshot(webDb, accountId);
    await snapshot.finishBootstrap(webDb, accountId, cursor);
    await snapshot.rebuildSearchIndexIfDirty(webDb, accountId);
  }
  const unfinishedAfter = (await snapshot.unfinishedBootstrap(webDb, accountId)) !== null;
  const unfinished = { unfinishedBefore: after !== null, unfinishedAfter };
  return { complete, sweepable: complete, cursor, elapsed, readyAt, ...unfinished };
}

/** What every new message goes through: it can be found at once, and its text is stored beside it. */
async function probeLivePath(webDb: BrowserDatabase) {
  const { DatabaseStore, Message } = loadExports();
  const { applyDrovanDeltas } = await import('../../src/services/replica/replica-writer');
  const sender = { email: 'probe@kestova.example', name: 'Probe' };
  const common = { aid: accountId, subject: 'zzliveprobe subject' };
  const thread = { id: PROBE_THREAD, lmrt: PROBE_DATE, participants: [sender] };
  const message = {
    ...common,
    id: PROBE_MESSAGE,
    threadId: PROBE_THREAD,
    date: PROBE_DATE,
    from: [sender],
    snippet: 'zzliveprobe body text',
    __cls: 'Message',
  };
  // The message is first written without its body and then once more with it, so the second call
  // shows that a body arriving later is stored for a message already there.
  await applyDrovanDeltas(webDb, [
    persist('Thread', [{ ...common, ...thread, __cls: 'Thread' }]),
    persist('Message', [message]),
  ]);
  const body = '<html><body><p>zzbodyprobe the actual message text</p></body></html>';
  await applyDrovanDeltas(webDb, [persist('Message', [{ ...message, body }])]);

  const ofMessage = 'SELECT value FROM MessageBody WHERE id = ?';
  const bodies = await webDb.all(ofMessage, [PROBE_MESSAGE]);
  // Exactly one row must be there: a second one for the same id fails as much as none.
  const bodyLanded = bodies.length === 1 && String(bodies[0]!['value']).includes('zzbodyprobe');
  // Put where it can be read from outside at once, since a later step that throws makes `run`
  // report false for all three values.
  Object.assign(globalThis, { __bodyLanded: bodyLanded });
  const query = DatabaseStore.findAll(Message, { threadId: PROBE_THREAD });
  // The first check read the table directly. This one goes through the model query, where the body
  // comes only because it is asked for with `include`.
  const [readBack] = await query.include(Message.attributes.body);
  const bodyReadBack = Boolean(readBack?.body?.includes('zzbodyprobe'));
  Object.assign(globalThis, { __bodyReadBack: bodyReadBack });
  const isBodyOk = bodyLanded && bodyReadBack;
  out(`body path: stored=${bodyLanded} readBack=${bodyReadBack}`, isBodyOk ? 'ok' : 'fail');

  const rows = await webDb.all('SELECT id FROM Thread WHERE id = ?', [PROBE_THREAD]);
  const hits = await webDb.all(
    "SELECT content_id FROM ThreadSearch WHERE ThreadSearch MATCH 'zzliveprobe'",
  );
  // The word may also be found in other threads, so one hit for the probe's own thread is enough.
  const liveOk = rows.length === 1 && hits.some(hit => hit['content_id'] === PROBE_THREAD);
  out(`live delta path: row=${rows.length} ftsHit=${hits.length}`, liveOk ? 'ok' : 'fail');
  return { liveOk, bodyLanded, bodyReadBack };
}

async function countOf(webDb: BrowserDatabase, table: string): Promise<number> {
  // A table that cannot be read gives -1, which keeps it apart from an empty one with 0.
  const [row] = await webDb.all(`SELECT COUNT(*) AS n FROM ${table}`).catch(() => []);
  return Number(row?.['n'] ?? -1);
}

run().then(
  result => {
    // Only a complete fill decides the status. How the live probe went is told by its own lines
    // and by the result.
    const { complete } = result as { complete: boolean };
    out(JSON.stringify(result, null, 2));
    setStatus(complete ? 'bootstrap complete' : 'bootstrap incomplete', complete ? 'ok' : 'fail');
    Object.assign(globalThis, { __result: result });
  },
  ({ message, stack }: Error) => {
    setStatus(`failed: ${message}`, 'fail');
    out(stack ?? message, 'fail');
    Object.assign(globalThis, { __result: { error: message } });
  },
);
