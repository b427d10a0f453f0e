/*
 * Plays both the holder of a configuration directory and a later start within one process, on a
 * fresh folder for each test. A later start tries the lock every 100 ms and, while it is held,
 * offers its request over the socket, until it is heard or gets the lock itself.
 */
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AlreadyRunning, lockConfiguration, type SecondStart } from './single-instance';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-lock-'));
});
afterEach(() => rm(folder, { recursive: true }));

const second = { argv: ['quenby', 'mailto:ann@example.com', 'ü.txt'], workingDirectory: '/tmp' };

it('a second start hands over what it was asked to do', async () => {
  const heard: SecondStart[] = [];
  const lock = await lockConfiguration(folder, null);
  const listener = { heard: (start: SecondStart) => heard.push(start), giveWay: vi.fn() };
  // For the first 300 ms the lock is held but no socket answers, so the second start has to keep
  // trying instead of giving up.
  setTimeout(() => lock.hearSecondStarts(listener), 300);
  await expect(lockConfiguration(folder, async () => second)).rejects.toThrow(AlreadyRunning);
  await vi.waitFor(() => expect(heard).toEqual([second]));
  await lock.stopListening();
  lock.release();
});

// The screen number is cut off before comparing: ":10.0" becomes ":10" and differs from ":0",
// while ":0.0" becomes ":0". A start without a display counts as being on ours.
it.each<[ours: string, theirs: string | undefined, givesWay: boolean]>([
  [':0', ':10.0', true],
  [':0', ':0.0', false],
  [':0', undefined, false],
])('on display %s, with a second start on %s', async (ours, theirs, givesWay) => {
  vi.stubEnv('DISPLAY', ours);
  const heard = vi.fn();
  const lock = await lockConfiguration(folder, null);
  const end = () => void lock.stopListening().then(() => lock.release());
  lock.hearSecondStarts({ heard, giveWay: end });
  const next = lockConfiguration(folder, async () => ({ ...second, display: theirs }));
  // The second start gets the lock only because `giveWay` has run `end`, which releases it.
  if (givesWay) (await next).release();
  else await expect(next).rejects.toThrow(AlreadyRunning);
  expect(heard).toHaveBeenCalledTimes(givesWay ? 0 : 1);
  if (!givesWay) end();
  vi.unstubAllEnvs();
});

it('a start during the end of another waits for it', async () => {
  const lock = await lockConfiguration(folder, null);
  await lock.stopListening();
  setTimeout(() => lock.release(), 300);
  const next = await lockConfiguration(folder, async () => second);
  await next.stopListening();
  next.release();
});

it('takes no room on the disk, which may be full', async () => {
  const lock = await lockConfiguration(folder, null);
  // Neither a journal nor a socket lies beside the lock, as nobody listens yet.
  expect(await readdir(folder)).toEqual(['instance.lock']);
  expect((await stat(join(folder, 'instance.lock'))).size).toBe(0);
  await lock.stopListening();
  lock.release();
});
