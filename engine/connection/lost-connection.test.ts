/*
 * Disturbs the line between the engine and the mail server, or kills the engine, and checks that
 * mail is neither missed nor doubled, that tasks still end without an error, and that an outage is
 * reported. The tests share one `bed`: they start an engine from it, interfere through
 * `bed.server.imap.network`, and then wait for the outcome in the engine's store or on the server.
 */
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, TaskJSON, ThreadJSON } from '../model-json';
import type { Obstacles } from '../../app/src/flux/models/obstacles';

// Every step of a move is a command of its own here, so there is more to go wrong.
const bed = new EngineBed({ imap: { without: ['MOVE', 'UIDPLUS'] } });
const ann = 'ann@example.org';

it('reads every message once, however often the connection breaks', async () => {
  // So many are read in a thread of its own.
  for (let i = 0; i < 900; i++) bed.server.deliver(ann, letter(`Message ${i}`));
  const { network } = bed.server.imap;
  // Set before the engine starts, so that its very first reading is already cut short.
  network.cutAfter(30_000);
  await bed.start();
  for (const bytes of [50_000, 90_000, 300_000]) {
    // A cut needs a connection to hit, so each round waits until there is one. The growing limits
    // let the reading get further each time.
    await expect.poll(() => network.openConnections, { timeout: 9000 }).toBeGreaterThan(0);
    network.cutAfter(bytes);
    await new Promise(resolve => setTimeout(resolve, 300));
  }
  await expect.poll(() => bed.stored('Message').length, { timeout: 40_000 }).toBe(900);
  const subjects = bed.stored<MessageJSON>('Message').map(({ subject }) => subject);
  // The count alone would not notice one message stored twice and another missing; 900 different
  // subjects rule that out.
  expect(new Set(subjects).size).toBe(900);
}, 60_000);

it.each(['the connection breaks', 'the engine is killed'])(
  'moves a message once when %s on the way',
  async event => {
    bed.server.deliver(ann, letter('Moved once'));
    const engine = await bed.start();
    const { id: threadId } = await engine.waitForObject<ThreadJSON>('Thread');
    const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
    const { network } = bed.server.imap;
    // Cuts in the answer to the command, when the server has already done it.
    network.latency = 50;
    engine.send({
      type: 'queue-task',
      task: {
        id: 'local-move',
        aid: 'annexampleorg',
        threadIds: [threadId],
        folder,
        __cls: 'ChangeFolderTask',
      },
    });
    await engine.waitForObject<TaskJSON>('Task', ({ status }) => status === 'remote');
    // Slightly longer than the latency of 50, to give a command sent when the task became "remote"
    // time to arrive before the break.
    await new Promise(resolve => setTimeout(resolve, 60));
    if (event === 'the connection breaks') network.cut();
    else await engine.kill('SIGKILL');

    // After a break the same engine has to connect again and finish; after a kill a new one has to
    // pick up the task from what was stored.
    const next = event === 'the connection breaks' ? engine : await bed.start();
    const task = await next.waitForObject<TaskJSON>('Task', ({ status }) => status === 'complete');
    expect(task.error).toBeUndefined();
    expect(await bed.onServer('INBOX')).toEqual([]);
    // Without MOVE the message is copied and then removed, so a copy repeated after the break
    // would leave two here.
    expect(await bed.onServer('Archive')).toHaveLength(1);
    expect(bed.stored<MessageJSON>('Message')).toMatchObject([{ folder: { role: 'archive' } }]);
  },
  30_000,
);

it('does what was asked for on a line that breaks at every try for a while', async () => {
  bed.server.deliver(ann, letter('Starred'));
  const engine = await bed.start();
  const { id: threadId } = await engine.waitForObject<ThreadJSON>('Thread');
  const { network } = bed.server.imap;
  let breaks = 3;
  // The pattern is tested first, so other commands do not use up `breaks`. The first three STOREs
  // are cut, at 3, 2 and 1; the fourth finds 0 and goes through.
  network.beforeCommand = text => {
    if (/ STORE /.test(text) && breaks-- > 0) network.cut();
  };
  const star = engine.queue('ChangeStarredTask', { threadIds: [threadId], starred: true });
  expect((await engine.endOf(star, 40_000)).error).toBeUndefined();
  expect(await bed.onServer('INBOX')).toMatchObject([{ flags: ['\\Flagged'] }]);
}, 60_000);

it('tells within 20 seconds that nothing answers any more', async () => {
  const engine = await bed.start();
  const isDown = (expected: boolean) =>
    engine.waitForObject<Obstacles>(
      'ProcessState',
      ({ connectionError }) => connectionError === expected,
      20_000,
    );
  // The engine has to report a working connection first, so that the change awaited below comes
  // from the outage.
  await isDown(false);
  const { network } = bed.server.imap;
  network.silence();
  network.offline = true;
  engine.send({ type: 'wake-workers' });
  await isDown(true);
}, 30_000);
