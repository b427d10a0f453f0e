import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { TaskJSON, ThreadJSON } from '../model-json';

const bed = new EngineBed();

it('does a task once, however often it is handed over, and tells each time what became of it', async () => {
  bed.server.deliver('ann@example.org', letter('Lunch'));
  const first = await bed.start();
  const { id: threadId, aid } = await first.waitForObject<ThreadJSON>('Thread');
  const fields = { threadIds: [threadId], starred: true, __cls: 'ChangeStarredTask' };
  const task = { id: 'local-star', aid, status: 'local', ...fields };
  const unknown = { id: 'local-paint', aid, status: 'local', __cls: 'PaintMailTask' };
  const handOver = async (engine: typeof first) => {
    for (const one of [task, unknown]) engine.send({ type: 'queue-task', task: one });
    const ends = [await engine.endOf(task.id), await engine.endOf(unknown.id)];
    return ends.map(({ status, error }) => error?.key ?? status);
  };
  expect(await handOver(first)).toEqual(['complete', 'not-supported']);
  await first.kill();
  await bed.otherProgram(async program => {
    await program.mailboxOpen('INBOX');
    await program.messageFlagsRemove('1', ['\\Flagged']);
  });

  const second = await bed.start();
  expect(await handOver(second)).toEqual(['complete', 'not-supported']);
  await second.kill();
  await (
    await bed.start(undefined, 'reset')
  ).ended;
  const third = await bed.start();
  await third.waitForObject('Thread');
  // With the account's mail its tasks were forgotten, but not that there were any.
  expect(await handOver(third)).toEqual(['cancelled', 'cancelled']);
  expect(await bed.onServer('INBOX')).toMatchObject([{ flags: [] }]);
  const linesAbout = (id: string) =>
    third.lines
      .filter(({ modelClass }) => modelClass === 'Task')
      .flatMap(({ modelJSONs }) => modelJSONs as TaskJSON[])
      .filter(other => other.id === id);
  third.send({ type: 'queue-task', task });
  await third.perform('ChangeStarredTask', { threadIds: [], starred: true });
  expect(linesAbout(task.id)).toHaveLength(1);
}, 60_000);
