import { describe, expect, it } from 'vitest';
import { EngineBed } from '../../testing/engine-bed';
import { WITHIN_UPLOAD, twoComputers } from '../../testing/two-computers';

describe.each([
  ['counts changes', {}, 'send-failed'],
  [
    'does not, but keeps copies of what it sends',
    { imap: { without: ['CONDSTORE', 'QRESYNC'] }, sentCopiesIn: 'Sent' },
    undefined,
  ],
  [
    'finds Message-IDs only in their brackets',
    { imap: { findsMessageIds: 'in brackets' } },
    'send-failed',
  ],
  ['refuses to search for them', { imap: { findsMessageIds: 'never' } }, 'send-failed'],
] as const)('on a server that %s', (_name, options, keyOfDoubt) => {
  const bed = new EngineBed(options);
  const computers = twoComputers(bed);

  it('two computers send a draft once when its time comes for both, also after an outage', async () => {
    const both = await computers.start();
    const drafts = await computers.schedule(...both);
    const { network } = bed.server.imap;
    network.offline = true;
    network.cut();
    const tasks = both.map((computer, i) => computer.queue('SendDraftTask', { draft: drafts[i] }));
    await Promise.all(
      both.map((computer, i) => computer.waitForObject('Task', ({ id }) => id === tasks[i])),
    );
    network.offline = false;
    const ends = await Promise.all(both.map((computer, i) => computer.endOf(tasks[i]!)));
    expect(ends.map(({ error }) => error)).toEqual([undefined, undefined]);
    expect(bed.server.received).toHaveLength(1);
    await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toEqual([]);
    await expect.poll(() => bed.onServer('Sent'), WITHIN_UPLOAD).toHaveLength(1);
  }, 60_000);

  it('the other does not send what has left when a computer vanishes at it', async () => {
    const [engine, other] = await computers.start();
    const [draft, there] = await computers.schedule(engine, other);
    bed.server.smtp.beforeAnswer = async () => void (await engine.kill('SIGKILL'));
    engine.queue('SendDraftTask', { draft });
    await engine.ended;
    bed.server.smtp.beforeAnswer = undefined;
    const end = await computers.afterLongWait(other, there);
    expect(end.error?.key).toBe(keyOfDoubt);
    expect(bed.server.received).toHaveLength(1);
  }, 60_000);
});
