import { execFileSync } from 'node:child_process';
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';
import type { Obstacles } from '../../app/src/flux/models/obstacles';

const bed = new EngineBed();

/** How large a file of the process can be: for the process a low limit is like a full disk. */
const limitFiles = (pid: number, bytes: number | 'unlimited') =>
  execFileSync('prlimit', [`--pid=${pid}`, `--fsize=${bytes}:unlimited`]);

it('says that the disk is full, and takes in what came meanwhile once there is room', async () => {
  const engine = await bed.start();
  const states = () =>
    engine.lines
      .filter(({ modelClass }) => modelClass === 'ProcessState')
      .flatMap(({ modelJSONs }) => modelJSONs as Obstacles[])
      .map(({ diskError }) => diskError);
  const subjects = () => bed.stored<MessageJSON>('Message').map(({ subject }) => subject);
  bed.server.deliver('ann@example.org', letter('Early'));
  await expect.poll(subjects).toEqual(['Early']);

  limitFiles(engine.pid, 1);
  bed.server.deliver('ann@example.org', letter('Late'));
  await expect.poll(states).toEqual([false, true]);
  limitFiles(engine.pid, 'unlimited');
  await expect.poll(states).toEqual([false, true, false]);
  await expect.poll(subjects).toEqual(['Early', 'Late']);
}, 40_000);

it('waits for room that is missing at its start, and leaves the rest to the next engine', async () => {
  limitFiles(process.pid, 1);
  const engine = await bed.start().finally(() => limitFiles(process.pid, 'unlimited'));
  await engine.waitForObject<Obstacles>('ProcessState', ({ diskError }) => diskError);
  limitFiles(engine.pid, 'unlimited');
  expect(await engine.ended).toMatchObject({ code: 1 });
}, 40_000);
