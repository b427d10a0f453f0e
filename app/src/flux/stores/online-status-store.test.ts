/*
 * Reports sync process states to a fresh store for each test and checks when its listeners are
 * told and when the engines are woken. Listeners hear only of a changed summary, so the tests
 * repeat reports on purpose to show that an equal one stays silent. Time is faked throughout,
 * since both the throttled wake-up and the check for a slept computer depend on it.
 */
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';

let page: PageInProcess;
let OnlineStatusStore: typeof import('./online-status-store').OnlineStatusStore;
const triggered = vi.fn();
const sendSyncMailNow = vi.fn();

async function open(windowType: string) {
  const accounts = ['ann', 'ben'].map(id => ({ id, emailAddress: `${id}@a.b`, __cls: 'Account' }));
  page = await PageInProcess.open({ windowType, settings: { accounts } });
  Object.assign(AppEnv, { drovanBridge: { sendSyncMailNow } });
  // The store is a singleton made on import, so without this the reports of one test would carry
  // over into the next.
  vi.resetModules();
  // Must come before the import: in the main window the constructor reads the clock and starts its
  // interval at once.
  vi.useFakeTimers();
  ({ OnlineStatusStore } = await import('./online-status-store'));
  // Records the offline accounts at each trigger, so an empty string means that all are online
  // again.
  OnlineStatusStore.listen(() => triggered(OnlineStatusStore.offlineAccountIds().join(' ')));
}
// The store warns whenever an account goes offline or comes back.
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue());
afterAll(removePagePrograms);
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  triggered.mockReset();
  sendSyncMailNow.mockReset();
  await page.close();
});

const report = (accountId: string, connectionError: boolean) =>
  OnlineStatusStore.onSyncProcessStateReceived({ accountId, connectionError });

it('is online while all accounts are, and wakes the others when one comes back', async () => {
  await open('default');
  // An account without any report counts as online already, so this changes nothing and triggers
  // nothing.
  report('ann', false);
  report('ann', true);
  report('ben', true);
  report('ben', true);
  expect(triggered.mock.calls).toEqual([['ann'], ['ann ben']]);
  report('ann', false);
  report('ben', false);
  expect(triggered.mock.calls.slice(2)).toEqual([['ben'], ['']]);
  expect(OnlineStatusStore.isOnline()).toBe(true);
  // Two accounts came back, but the wake-up is throttled: the first goes out at once, the second
  // waits until the 3000 ms are over.
  expect(sendSyncMailNow).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(3000);
  expect(sendSyncMailNow).toHaveBeenCalledTimes(2);
});

it('tells when the disk is full', async () => {
  await open('default');
  const hadRoom: boolean[] = [];
  OnlineStatusStore.listen(() => hadRoom.push(OnlineStatusStore.hasRoomOnDisk()));
  for (const diskError of [true, true, false]) {
    OnlineStatusStore.onSyncProcessStateReceived({ accountId: 'ann', diskError });
  }
  // Of three reports the second repeats the first, which leaves two triggers. A full disk does not
  // make the account offline.
  expect(hadRoom).toEqual([false, true]);
  expect(OnlineStatusStore.isOnline()).toBe(true);
});

it('tells whose mailbox is full on the server', async () => {
  await open('default');
  const full: (string | undefined)[] = [];
  OnlineStatusStore.listen(() => full.push(OnlineStatusStore.fullMailboxId()));
  for (const isMailboxFull of [true, true, false]) {
    OnlineStatusStore.onSyncProcessStateReceived({ accountId: 'ann', isMailboxFull });
  }
  expect(full).toEqual(['ann', undefined]);
});

it('tells which folder cannot be read', async () => {
  await open('default');
  const told: unknown[] = [];
  OnlineStatusStore.listen(() => told.push(OnlineStatusStore.unreadableFolder()));
  for (const unreadableFolder of ['Plans', 'Plans', null]) {
    OnlineStatusStore.onSyncProcessStateReceived({ accountId: 'ann', unreadableFolder });
  }
  expect(told).toEqual([{ accountId: 'ann', path: 'Plans' }, undefined]);
});

// A removed account is no longer found, and a refused one has a sync state error; either way its
// obstacles are dropped.
it.each([
  ['is removed', []],
  ['is refused', [{ id: 'ann', emailAddress: 'ann@a.b', syncState: 'invalid' }]],
])('forgets an account that %s while it is offline', async (_case, accounts) => {
  await open('default');
  report('ann', true);
  page.config.set('accounts', accounts);
  page.config.set('accountsVersion', 2);
  expect(triggered.mock.calls).toEqual([['ann'], ['']]);
});

it.each([
  ['default', 59, 0],
  ['default', 61, 1],
  ['composer', 61, 0],
])('in the window "%s", after a timer %i s late, wakes the engines %i times', async (...row) => {
  const [windowType, seconds, wakes] = row;
  await open(windowType);
  // Moves the clock without running timers, so the five-minute check then finds itself late by
  // just these seconds. The limit is 60: 59 passes as punctual, 61 counts as sleep. A composer
  // window starts no such check.
  vi.setSystemTime(Date.now() + seconds * 1000);
  vi.advanceTimersByTime(5 * 60 * 1000);
  expect(sendSyncMailNow).toHaveBeenCalledTimes(wakes);
});
