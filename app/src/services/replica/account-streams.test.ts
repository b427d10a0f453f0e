/*
 * Runs one account stream against an in-process replica while each request is answered with 404,
 * so that its snapshot stalls, then stops it and checks that no phase comes back.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { replicaIn } from '../../../../testing/replica-in-process';

vi.mock('../../platform/http-client', () => ({
  fetchFromAnywhere: async () => new Response('', { status: 404 }),
}));

let page: PageInProcess;
let database: ModelDatabase;

beforeAll(async () => {
  page = await PageInProcess.open();
  database = new ModelDatabase(page.folder);
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.spyOn(console, 'warn').mockReturnValue();
  // The stream registers for "offline" when it starts and takes that back when it stops.
  for (const name of ['addEventListener', 'removeEventListener']) vi.stubGlobal(name, () => {});
  vi.stubGlobal('localStorage', { getItem: () => null, removeItem: () => {} });
  Object.assign(AppEnv, { drovanBridge: { sendSyncMailNow() {} } });
});
afterAll(async () => {
  vi.useRealTimers();
  database.close();
  await page.close();
  await removePagePrograms();
});

it('says no more of a mailbox that is gone, also when it was just being read', async () => {
  // Loaded only here, after the globals above are in place.
  const { AccountStream } = await import('./account-streams');
  const { ReplicaBootstrapStore } = await import('../../flux/stores/replica-bootstrap-store');
  const stream = new AccountStream(replicaIn(database), 'a');
  await stream.start();
  await vi.waitFor(() => expect(ReplicaBootstrapStore.getActive()['a']?.phase).toBe('stalled'));
  stream.stop();
  // The first retry waits 3000 * 1 = 3000 ms. Ten seconds go past that, so the loop wakes, finds
  // the stream stopped and ends without setting "bootstrapping" again.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(ReplicaBootstrapStore.getActive()).toEqual({});
});
