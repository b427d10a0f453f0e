/*
 * Takes one conversation's metadata value through a killed engine and a deleted database, then
 * gives it a near moment and checks when and how often that is told.
 */
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { ThreadJSON } from '../model-json';

const bed = new EngineBed();
/**
 * Rounding down leaves between one and two seconds: at 10.9 this gives 12.
 */
const soon = () => Math.floor(Date.now() / 1000) + 2;

it('keeps a snooze time through a deleted database, and tells when it has passed', async () => {
  bed.server.deliver('ann@example.org', letter('Later'));
  const engine = await bed.start();
  const { id: modelId } = await engine.waitForObject<ThreadJSON>('Thread');
  const fields = { modelId, modelClassName: 'thread', pluginId: 'snooze' };
  await engine.perform('SyncbackMetadataTask', { ...fields, value: { expiration: 4e9 } });
  await engine.kill('SIGKILL');
  await bed.deleteDatabase();

  const second = await bed.start();
  const thread = await second.waitForObject<ThreadJSON>('Thread');
  expect(thread.metadata).toMatchObject([{ pluginId: 'snooze', v: 1, value: { expiration: 4e9 } }]);

  const expiration = soon();
  // Changed while this engine runs, so `Expirations` does not hold it back for the fifteen seconds
  // that older values wait after a start.
  await second.perform('SyncbackMetadataTask', { ...fields, value: { expiration } });
  const isExpired = ({ type }: { type: string }) => type === 'metadata-expiration';
  const line = await second.waitFor(isExpired);
  // The timer is set for 100 ms after the moment, so even a prompt message comes strictly later.
  expect(Date.now() / 1000 - expiration).toBeGreaterThan(0);
  expect(Date.now() / 1000 - expiration).toBeLessThan(1.5);
  expect(line).toMatchObject({ modelClass: 'Thread', modelJSONs: [{ id: modelId }] });
  expect(second.lines.filter(isExpired)).toHaveLength(1);
});
