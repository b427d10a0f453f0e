import { open, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { MessageJSON, TaskJSON, ThreadJSON } from '../model-json';

const bed = new EngineBed();
const annId = 'annexampleorg';
const PAGE = 4096;

/** Overwrites a part of the state file, as a failing disk would. */
async function damage(fromPage: number): Promise<void> {
  const path = join(bed.configDir, `drovan-${annId}.state`);
  const { size } = await stat(path);
  const file = await open(path, 'r+');
  await file.write(Buffer.alloc(size - fromPage * PAGE, 0x5a), 0, undefined, fromPage * PAGE);
  await file.close();
}

it.each([
  ['cannot be read at all', 0],
  ['has lost its end', 12],
])(
  'goes on with a state file that %s, and sends nothing that may have left',
  async (_name, page) => {
    bed.server.deliver('ann@example.org', letter('Snoozed'));
    const first = await bed.start();
    const { id } = await first.waitForObject<ThreadJSON>('Thread');
    const value = { expiration: 4e9 };
    const onThread = { modelId: id, modelClassName: 'thread', modelHeaderMessageId: null };
    await first.perform('SyncbackMetadataTask', { ...onThread, pluginId: 'snooze', value });
    await first.perform('SyncbackDraftTask', { draft: clientDraft(annId, { subject: 'Draft' }) });
    bed.server.smtp.refuse({ at: 'sender', code: 451 });
    const draft = clientDraft(annId, { subject: 'Waiting' });
    await first.perform('SyncbackDraftTask', { draft });
    const sending = first.queue('SendDraftTask', { draft });
    await first.waitForObject<TaskJSON>('Task', task => task.id === sending);
    // Asked to end, it also leaves no log beside the file.
    await first.kill();
    await damage(page);

    const second = await bed.start();
    const { error } = await second.endOf(sending);
    expect(error).toMatchObject({
      key: 'send-failed',
      debuginfo: expect.stringContaining('may have been sent'),
    });
    const drafts = async () => (await bed.onServer('Drafts')).map(({ subject }) => subject).sort();
    await expect.poll(drafts, { timeout: 15_000 }).toEqual(['Draft', 'Waiting']);
    expect(bed.server.received).toEqual([]);
    expect(bed.stored<MessageJSON>('Message')).toHaveLength(3);

    // Any change of the conversation shows what the state file knows of it.
    await second.perform('ChangeStarredTask', { threadIds: [id], starred: true });
    const thread = bed.stored<ThreadJSON>('Thread').find(other => other.id === id);
    expect(thread).toMatchObject({ starred: true, metadata: [{ pluginId: 'snooze', value }] });
  },
  60_000,
);
