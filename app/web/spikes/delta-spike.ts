/** Proves that a change which is told to the hosted service comes back from it and into the replica. */
import { BrowserDeltaConsumer } from './browser-delta-consumer';
import { installEnvironment, openDatabaseStore } from './foundation';
import { lookUntil, out, prove, wait } from './verdict';

const OBJECT_ID = 'spike-obj';
const PLUGIN_ID = 'spike-plugin';

/** Lies beside the page: it belongs to an account that nobody misses. */
interface Access {
  readonly token: string;
  readonly accountId: string;
  readonly apiBase: string;
}

void prove({ name: 'DELTA', record: '__DELTA_SPIKE' }, async () => {
  // With no-store the HTTP cache is passed over, so a token file that has changed is read on the
  // next load.
  const file = await fetch('./token.json', { cache: 'no-store' });
  const { token, accountId, apiBase }: Access = await file.json();
  await installEnvironment('delta-spike');
  const store = await openDatabaseStore();
  // The three-part primary key makes INSERT OR REPLACE below keep one row per account, object and
  // plugin. A delta that is delivered twice overwrites its row instead of adding another.
  await store._query(
    `CREATE TABLE IF NOT EXISTS metadata (account_id TEXT, object_id TEXT, plugin_id TEXT,
      object_type TEXT, version INTEGER, value TEXT, PRIMARY KEY (account_id, object_id, plugin_id))`,
  );
  out('DatabaseStore open (OPFS); metadata table ready', 'ok');

  // Lets onDelta tell the delta posted below from others on the stream. It comes from the
  // milliseconds since the page began to load: 2417.8 gives spike-2417.
  const marker = `spike-${Math.floor(performance.now())}`;
  let applied = 0;
  let isBack = false;
  const consumer = new BrowserDeltaConsumer({
    apiBase,
    accountId,
    token,
    onStatus: status => out(`stream: ${status}`),
    async onDelta({ attributes }) {
      // These names are the fields of the delta as they arrive. A value that is missing altogether
      // is stored as NULL, anything else as JSON text.
      const { aid, object_id, plugin_id, object_type, v, value } = attributes;
      await store._query('INSERT OR REPLACE INTO metadata VALUES (?, ?, ?, ?, ?, ?)', [
        ...[aid, object_id, plugin_id, object_type, v],
        value === undefined ? null : JSON.stringify(value),
      ]);
      applied += 1;
      // Set after the write has been awaited, so that once the wait below ends, the row can
      // already be read from the replica.
      if (value?.marker === marker) isBack = true;
    },
  });
  // Not awaited, because the consumer has to keep running while the rest goes on. The pause gives
  // the stream time to open before the change is posted.
  void consumer.start();
  await wait(1500);

  out(`posting a metadata delta (marker ${marker})…`);
  const address = `${apiBase}/metadata/${encodeURIComponent(accountId)}/${OBJECT_ID}/${PLUGIN_ID}`;
  // Basic authentication with the token as user name and an empty password, hence the colon after
  // it.
  const answer = await fetch(address, {
    method: 'POST',
    headers: { Authorization: `Basic ${btoa(`${token}:`)}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ objectType: 'thread', version: 1, value: { marker } }),
  });
  if (!answer.ok) throw new Error(`metadata POST failed: ${answer.status}`);
  out('posted; waiting for it to arrive over the stream…');
  // Looks at the flag up to 60 times, since onDelta sets it at a moment that this code cannot
  // await directly.
  if (!(await lookUntil(() => isBack, Boolean, { every: 250, times: 60 }))) {
    throw new Error('the posted delta did not arrive over the stream in time');
  }
  out('the posted delta arrived over the stream and was applied to the replica', 'ok');

  const rows = (await store._query(
    'SELECT value FROM metadata WHERE account_id = ? AND object_id = ?',
    [accountId, OBJECT_ID],
  )) as readonly { readonly value: string }[];
  // Without a row, or with NULL in it, the text 'null' is parsed, so the failure is told by the
  // message below and not by a JSON syntax error.
  const stored = JSON.parse(rows[0]?.value ?? 'null');
  if (stored?.marker !== marker) throw new Error('local row does not match the posted delta');
  out(`local replica row: value.marker = '${marker}' (matches)`, 'ok');
  consumer.stop();
  return {
    status: `PASS — live server delta round-tripped into the browser replica (${applied} applied)`,
    result: { applied, marker },
  };
});
