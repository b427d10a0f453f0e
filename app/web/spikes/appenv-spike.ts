/** Proves that the environment, the settings and the store of the browser client go together. */
import { deliverBrowserIpc, ipcBridge } from '../../src/platform/ipc';
import { installEnvironment, openDatabaseStore } from './foundation';
import { out, prove } from './verdict';

const RUN_COUNT = 'spike.runCount';
const CHANNEL = 'spike-channel';

void prove({ name: 'APPENV', record: '__APPENV_SPIKE' }, async () => {
  await installEnvironment('appenv-spike@kestova.example');
  out('installBrowserAppEnv() set the global AppEnv', 'ok');
  const runCount = countRuns();

  // This waits until `installEnvironment` has resolved, as `countRuns` above does: both work
  // against the global `AppEnv` that it sets up.
  const store = await openDatabaseStore();
  out('the real DatabaseStore opened against the real browser AppEnv', 'ok');
  const rows = (await store._query('SELECT 1 + 1 AS two')) as readonly Record<string, unknown>[];
  if (rows[0]?.['two'] !== 2) throw new Error('query through DatabaseStore returned wrong value');
  out('a query through DatabaseStore returned the right answer', 'ok');

  let received: unknown;
  // The bus has to call its listeners before `deliverBrowserIpc` returns, because `received` is
  // looked at straight afterwards without any waiting. The comparison is by identity, so a bus
  // that handed over a copy of the message would fail here too.
  ipcBridge.on(CHANNEL, (_event, payload) => (received = payload));
  const message = { hello: 'from the shell' };
  deliverBrowserIpc(CHANNEL, message);
  if (received !== message) throw new Error('ipc bus did not deliver a main→renderer message');
  const look = ipcBridge.sendSync('get-system-dark-mode-sync') ? 'dark' : 'light';
  ipcBridge.send('update-system-tray', {});
  out(`ipc bus: delivered a message, dark-mode sync = '${look}', no-op channel dropped`, 'ok');
  return {
    status: 'PASS — browser AppEnv + Config + DatabaseStore + IPC bus compose',
    result: { runCount },
  };
});

/** The settings remember it from one visit to the next. */
function countRuns(): number {
  // On a first visit nothing is stored, so `before` is 0 and 1 is written; the next visit reads 1
  // and writes 2.
  const before = Number(AppEnv.config.get(RUN_COUNT) ?? 0);
  AppEnv.config.set(RUN_COUNT, before + 1);
  const runCount = AppEnv.config.get(RUN_COUNT);
  // The comparison is strict: settings that gave back the text '1' for the number 1 would count as
  // a failed round trip.
  if (runCount !== before + 1) {
    throw new Error(`config round-trip failed: wrote ${before + 1}, read ${runCount}`);
  }
  out(
    before > 0
      ? `config persisted across reload — this is run #${runCount} (localStorage)`
      : `config set/get round-trips — run #${runCount}; reload to prove persistence`,
    'ok',
  );
  return runCount;
}
