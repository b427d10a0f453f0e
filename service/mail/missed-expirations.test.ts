import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import { EngineDatabase } from './engine-database';
import type { MailboxEngine } from './mailbox-engine';
import { repeatMissedExpirations } from './missed-expirations';
import type { EngineLine } from './published-lines';

const bed = new EngineBed();

it('tells once more of moments on which nobody has acted, unless they are ours', async () => {
  bed.server.deliver('ann@example.org', letter('Snoozed'));
  const engine = await bed.start();
  const thread = await engine.waitForObject('Thread');
  const message = await engine.waitForObject('Message');
  const expiration = Math.floor(Date.now() / 1000) - 100;
  const set = (model: Record<string, unknown>, value: object) =>
    engine.perform('SyncbackMetadataTask', {
      modelId: model['id'],
      modelClassName: `${model['__cls']}`.toLowerCase(),
      pluginId: 'snooze',
      value,
    });
  await set(message, { expiration, serverScheduled: true });
  const published: EngineLine[] = [];
  const mailbox = {
    database: new EngineDatabase(bed.configDir),
    publish: (line: EngineLine) => void published.push(line),
    toldExpirations: new Set([message['id']]),
  } as unknown as MailboxEngine;
  repeatMissedExpirations(mailbox);
  expect(published).toEqual([]);

  await set(thread, { expiration });
  repeatMissedExpirations(mailbox);
  expect(published).toEqual([]);
  mailbox.toldExpirations.add(`${thread['id']}`);
  repeatMissedExpirations(mailbox);
  expect(published).toMatchObject([
    { type: 'metadata-expiration', modelClass: 'Thread', modelJSONs: [{ id: thread['id'] }] },
  ]);
});
