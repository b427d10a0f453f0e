import { expect, it } from 'vitest';
import { clientDraft, person } from '../../testing/client-draft';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { TaskJSON, ThreadJSON } from '../model-json';

const bed = new EngineBed();

/** Resolves when the server has the message and has not answered yet, which takes it a while. */
async function beginDelivery(engine: TestEngine): Promise<string> {
  const isBegun = new Promise<void>(resolve => {
    bed.server.smtp.beforeAnswer = async () => {
      resolve();
      await new Promise(answer => setTimeout(answer, 1500));
    };
  });
  const draft = clientDraft('annexampleorg', { subject: 'Lunch', to: [person('Ben')] });
  const id = engine.queue('SendDraftTask', { draft });
  await isBegun;
  return id;
}

it('finishes a delivery, however often it is told to end', async () => {
  const engine = await bed.start();
  const id = await beginDelivery(engine);
  const ended = engine.kill();
  await new Promise(resolve => setTimeout(resolve, 200));
  expect(await engine.kill()).toMatchObject({ signal: 'SIGTERM', standardError: '' });
  await ended;
  const next = await bed.start();
  // Its answer comes after it has looked at all that was left undone.
  await next.perform('ChangeStarredTask', { threadIds: [], starred: true });
  const task = bed.stored<TaskJSON>('Task').find(other => other.id === id);
  expect(task).toMatchObject({ status: 'complete' });
  expect(task!.error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
});

it('leaves it to the next engine to tell of a message that was refused while it ended', async () => {
  const engine = await bed.start();
  const { smtp } = bed.server;
  smtp.refuse({ at: 'message', code: 554, text: 'No advertisements' });
  smtp.network.latency = 1000;
  const isHandedOver = new Promise<void>(resolve => {
    smtp.network.beforeCommand = text => void (text.includes('DATA') && resolve());
  });
  const draft = clientDraft('annexampleorg', { subject: 'Lunch', to: [person('Ben')] });
  const id = engine.queue('SendDraftTask', { draft });
  await isHandedOver;
  await engine.kill();
  const { error } = await (await bed.start()).endOf(id);
  expect(error).toMatchObject({ debuginfo: expect.stringContaining('No advertisements') });
});

it.each(['is told to end', 'has lost its client'])(
  'keeps the tasks of an engine that still waits for its turn when it %s',
  async event => {
    bed.server.deliver('ann@example.org', letter('Important'));
    const first = await bed.start();
    const { id: threadId } = await first.waitForObject<ThreadJSON>('Thread');
    await beginDelivery(first);
    const isFirstOver = first.kill();
    const second = await bed.start();
    const star = second.queue('ChangeStarredTask', { threadIds: [threadId], starred: true });
    const regretted = second.queue('ChangeUnreadTask', { threadIds: [threadId], unread: false });
    second.send({ type: 'cancel-task', taskId: regretted });
    await new Promise(resolve => setTimeout(resolve, 400));
    if (event === 'is told to end') void second.kill();
    else second.closeInput();
    await Promise.all([isFirstOver, second.ended]);
    await (await bed.start()).endOf(star);
    expect(await bed.onServer('INBOX')).toMatchObject([{ flags: ['\\Flagged'] }]);
  },
  40_000,
);
