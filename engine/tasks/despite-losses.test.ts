import { expect, it, vi } from 'vitest';
import { ConnectionLost, type ServerConnection } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import { BusyFolders } from './busy-folders';
import { despiteLosses } from './despite-losses';

const { waits } = vi.hoisted(() => ({ waits: [] as number[] }));
vi.mock('node:timers/promises', () => ({
  setTimeout: (wait: number) => Promise.resolve(waits.push(wait)),
}));

it.each([
  ['soon when the line holds for everybody else', () => 0, 62],
  ['late when the line is bad', () => waits.length, 542],
])('gives up %s', async (_, lossCount, seconds) => {
  waits.length = 0;
  const server = {
    get lossCount() {
      return lossCount();
    },
    use: () => Promise.resolve(),
  } as unknown as ServerConnection;
  const lose = () => Promise.reject(new ConnectionLost());
  const result = despiteLosses(server, lose, false, new AbortController().signal);
  await expect(result).rejects.toThrow(ConnectionLost);
  expect(waits.reduce((sum, wait) => sum + wait)).toBe(seconds * 1000);
});

it.each([
  ['Account exceeded command or bandwidth limits. (Failure)', 'done'],
  ['Quota exceeded (mailbox for user is full)', 'refused'],
])('waits for a server that says %j: %s', async (words, outcome) => {
  waits.length = 0;
  const refusal = new ServerRefusal('MOVE', words, 'OVERQUOTA');
  const work = () => (waits.length < 20 ? Promise.reject(refusal) : Promise.resolve('done'));
  const server = {} as ServerConnection;
  const result = despiteLosses(server, work, false, new AbortController().signal);
  await expect(result.catch(() => 'refused')).resolves.toBe(outcome);
  expect(refusal.isForWantOfRoom).toBe(outcome === 'refused');
});

it('takes a folder for busy no longer than ten minutes, however many tasks need it', async () => {
  waits.length = 0;
  const busyFolders = new BusyFolders();
  const { signal } = new AbortController();
  const secondsOf = async (...given: readonly [string, string]) => {
    const refusal = new ServerRefusal(...given, 'INUSE');
    const before = waits.length;
    // The folder is free again after an hour.
    const work = () => (waits.length - before < 240 ? Promise.reject(refusal) : Promise.resolve());
    await despiteLosses({} as ServerConnection, work, false, signal, busyFolders).catch(() => 0);
    return waits.slice(before).reduce((sum, wait) => sum + wait, 0) / 1000;
  };
  expect(await secondsOf('MOVE to Archive', 'Timeout while waiting for lock')).toBe(600);
  expect(await secondsOf('MOVE to Archive', 'Timeout while waiting for lock')).toBe(0);
  expect(await secondsOf('MOVE to Work', 'Timeout while waiting for lock')).toBe(600);
});
