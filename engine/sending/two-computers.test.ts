import { describe, expect, it } from 'vitest';
import { clientDraft, person } from '../../testing/client-draft';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { LATER, MINUTE, WITHIN_UPLOAD, twoComputers } from '../../testing/two-computers';
import type { MessageJSON } from '../model-json';

describe('of two computers', () => {
  const bed = new EngineBed();
  const computers = twoComputers(bed);
  const flagsIn = async (folder: string) =>
    (await bed.onServer(folder)).flatMap(({ flags }) => flags.join());

  it('one sends a draft that people send on both in the same moment', async () => {
    const [engine, other] = await computers.start();
    const headers = ['From: ann@example.org', 'To: ben@example.org'];
    bed.server.deliver('ann@example.org', letter('Lunch', { headers }), 'Drafts');
    const both = [engine, other];
    const rows = await Promise.all(
      both.map(async computer => {
        const { id } = await computer.waitForObject<MessageJSON>('Message', undefined, 20_000);
        computer.send({ type: 'need-bodies', ids: [id] });
        return computer.waitForObject('Message', message => !!message['body']);
      }),
    );
    bed.server.smtp.beforeAnswer = () => new Promise(resolve => setTimeout(resolve, 1000));
    const tasks = both.map((computer, i) => computer.queue('SendDraftTask', { draft: rows[i] }));
    const ends = await Promise.all(both.map((computer, i) => computer.endOf(tasks[i]!, 40_000)));
    expect(ends.map(({ error }) => error)).toEqual([undefined, undefined]);
    expect(bed.server.received).toHaveLength(1);
  }, 90_000);

  it('neither sends a scheduled draft that the other has sent', async () => {
    const [engine, other] = await computers.start();
    const [draft, there] = await computers.schedule(engine, other);
    expect((await other.perform('SendDraftTask', { draft: there })).error).toBeUndefined();
    expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
    expect(bed.stored<MessageJSON>('Message').filter(message => message.draft)).toEqual([]);
    expect(bed.server.received).toHaveLength(1);
  }, 60_000);

  it('neither sends a scheduled draft once more in which somebody wrote on while it left', async () => {
    const [engine, other] = await computers.start();
    const [draft, there] = await computers.schedule(engine, other);
    const nextNumber = () =>
      bed.otherProgram(async program => (await program.mailboxOpen('Drafts')).uidNext);
    bed.server.smtp.beforeAnswer = async () => {
      const before = await nextNumber();
      await other.perform('SyncbackDraftTask', { draft: { ...there, body: 'Hello Ann and Ben' } });
      await expect.poll(nextNumber, WITHIN_UPLOAD).toBeGreaterThan(before);
    };
    expect(
      (await engine.endOf(engine.queue('SendDraftTask', { draft }), 50_000)).error,
    ).toBeUndefined();
    bed.server.smtp.beforeAnswer = undefined;
    await expect.poll(() => bed.onServer('Sent'), WITHIN_UPLOAD).toHaveLength(1);
    const changed = { ...there, body: 'Hello Ann and Ben' };
    const { error } = await other.endOf(other.queue('SendDraftTask', { draft: changed }), 50_000);
    expect(error?.debuginfo).toBe('ErrorSentElsewhere');
    expect(bed.server.received).toHaveLength(1);
  }, 120_000);

  it.each([
    ['the same', 'Hello Ann', 0],
    ['a short answer', 'Hello', 1],
    ['more than was planned', 'Hello Ann and Ben', 1],
  ])(
    'one sends a scheduled draft that a telephone has left lying, unless it has sent the same: %s',
    async (_, text, count) => {
      const [engine] = await computers.start();
      const [draft] = await computers.schedule(engine);
      const headers = ['From: ann@example.org', 'To: ben@example.org'];
      bed.server.deliver('ann@example.org', letter('Lunch', { headers, text }), 'Sent');
      expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
      expect(bed.server.received).toHaveLength(count);
      await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toEqual([]);
    },
    60_000,
  );

  it('neither sends a scheduled draft that the other has deleted', async () => {
    const [engine, other] = await computers.start();
    const [draft] = await computers.schedule(engine);
    const soon = Math.floor(Date.now() / 1000);
    await computers.setMoment(engine, draft!, { expiration: soon });
    const there = await computers.readMoment(other, soon);
    // Nobody here has seen the new words, nor that they are gone.
    const changed = { ...there, subject: 'Dinner', body: 'Shall we dine?' };
    await other.perform('SyncbackDraftTask', { draft: changed });
    const subjects = async () => (await bed.onServer('Drafts')).map(({ subject }) => subject);
    await expect.poll(subjects, WITHIN_UPLOAD).toEqual(['Dinner']);
    await other.perform('DestroyDraftTask', { messageIds: [there.id] });
    await expect.poll(subjects, WITHIN_UPLOAD).toEqual([]);
    const { error } = await engine.endOf(engine.queue('SendDraftTask', { draft }), 40_000);
    expect(error).toBeUndefined();
    expect(bed.server.received).toEqual([]);
    const drafts = bed
      .stored<MessageJSON>('Message')
      .filter(({ folder }) => folder.role !== 'trash');
    expect(drafts).toEqual([]);
    expect(await bed.onServer('Drafts')).toEqual([]);
  }, 60_000);

  it.each([
    ['put it off', LATER],
    ['decided against it', null],
  ])(
    'one does not send a draft by its moment when the other has %s',
    async (_, decision) => {
      const [engine, other] = await computers.start();
      const [draft] = await computers.schedule(engine);
      const soon = Math.floor(Date.now() / 1000);
      await computers.setMoment(engine, draft!, { expiration: soon });
      const there = await computers.readMoment(other, soon);
      expect(there.metadata).toMatchObject([{ value: { setBy: expect.any(String) } }]);
      const nextNumber = () =>
        bed.otherProgram(async program => (await program.mailboxOpen('Drafts')).uidNext);
      const before = await nextNumber();
      await computers.setMoment(other, there, { expiration: decision });
      await expect.poll(nextNumber, WITHIN_UPLOAD).toBeGreaterThan(before);

      const sending = engine.queue('SendDraftTask', { draft });
      const ends = bed.stored<MessageJSON>('Message')[0]!.metadata[0]!.v;
      expect(await engine.endOf(sending)).toMatchObject({ status: 'cancelled' });
      // As the client does behind each sending.
      await computers.setMoment(engine, draft!, { expiration: null }, { ends });
      expect(bed.server.received).toEqual([]);
      const [{ metadata }] = bed.stored<MessageJSON>('Message');
      expect(metadata[0]!.value).toMatchObject({ expiration: decision });

      // Who presses Send sends, and recipients learn nothing of all this.
      await other.perform('SendDraftTask', { draft: there });
      expect(bed.server.received.map(({ message }) => `${message}`)).toEqual([
        expect.not.stringContaining('Send-Later'),
      ]);
    },
    90_000,
  );

  it('one does not send what the other cancels while the server is being reached', async () => {
    const [engine, other] = await computers.start();
    const [draft] = await computers.schedule(engine);
    const soon = Math.floor(Date.now() / 1000);
    await computers.setMoment(engine, draft!, { expiration: soon });
    const there = await computers.readMoment(other, soon);
    bed.server.smtp.network.latency = 5000;
    const sending = engine.queue('SendDraftTask', { draft });
    await expect.poll(() => flagsIn('Drafts')).toEqual([expect.stringContaining('quenby-sends-')]);
    await computers.setMoment(other, there, { expiration: null });
    expect(await engine.endOf(sending, 60_000)).toMatchObject({ status: 'cancelled' });
    expect(bed.server.received).toEqual([]);
  }, 120_000);

  it('one goes on with the rest of the recipients, though the other cancels after the first', async () => {
    const [engine, other] = await computers.start();
    const [draft] = await computers.schedule(engine);
    const soon = Math.floor(Date.now() / 1000);
    await computers.setMoment(engine, draft!, { expiration: soon });
    const there = await computers.readMoment(other, soon);
    const { smtp } = bed.server;
    smtp.network.beforeCommand = text => {
      if (bed.server.received.length === 1 && text.startsWith('MAIL')) void engine.kill('SIGKILL');
    };
    const bodies = {
      self: 'Hello',
      'ben@example.org': 'Hello Ben',
      'abe@example.org': 'Hello Abe',
    };
    const sending = engine.queue('SendDraftTask', {
      draft: { ...draft, cc: [person('Abe')] },
      perRecipientBodies: bodies,
    });
    await engine.ended;
    smtp.network.beforeCommand = undefined;
    await computers.setMoment(other, there, { expiration: null });
    const cancelled = async () =>
      bed.otherProgram(async program => {
        await program.mailboxOpen('Drafts');
        const found = await program.fetchAll('1:*', { headers: ['X-Quenby-Send-Later'] });
        return found.map(({ headers }) => `${headers}`);
      });
    await expect.poll(cancelled, WITHIN_UPLOAD).toEqual([expect.stringContaining(': none')]);
    const back = await bed.start();
    expect((await back.endOf(sending, 40_000)).error).toBeUndefined();
    expect(bed.server.received.flatMap(({ to }) => to)).toEqual([
      'ben@example.org',
      'abe@example.org',
    ]);
  }, 120_000);

  it('each sends a scheduled draft as it was last written on the other', async () => {
    const [engine, other] = await computers.start();
    const [draft, there] = await computers.schedule(engine, other);
    const changed = { ...there, subject: 'Dinner', body: 'Shall we dine?' };
    await other.perform('SyncbackDraftTask', { draft: changed });
    const subjects = async () => (await bed.onServer('Drafts')).map(({ subject }) => subject);
    await expect.poll(subjects, WITHIN_UPLOAD).toEqual(['Dinner']);

    expect((await engine.perform('SendDraftTask', { draft })).error).toBeUndefined();
    const [sent, ...others] = bed.server.received.map(({ message }) => `${message}`);
    expect(others).toEqual([]);
    expect(sent).toContain('Subject: Dinner');
    expect(sent).toContain('Shall we dine?');
    await expect.poll(subjects, WITHIN_UPLOAD).toEqual([]);
  }, 60_000);

  const writeOnTelephone = ({ hMsgId }: MessageJSON) =>
    bed.otherProgram(async telephone => {
      const headers = [`Message-ID: <${hMsgId}>`, 'From: ann@example.org', 'To: ben@example.org'];
      await telephone.append('Drafts', letter('Dinner', { headers, text: 'Shall we dine?' }));
      await telephone.mailboxOpen('Drafts');
      await telephone.messageDelete('1');
    });

  it('one sends what a telephone has written while the server was being reached', async () => {
    const [engine] = await computers.start();
    const [draft] = await computers.schedule(engine);
    // Its copy that says when it leaves.
    await expect.poll(() => flagsIn('Drafts'), WITHIN_UPLOAD).toEqual(['\\Draft,\\Seen']);
    const { network } = bed.server.smtp;
    network.offline = true;
    const sending = engine.queue('SendDraftTask', { draft });
    await expect.poll(() => network.connectionCount, WITHIN_UPLOAD).toBeGreaterThan(0);
    await writeOnTelephone(draft!);
    network.offline = false;
    expect((await engine.endOf(sending, 60_000)).error).toBeUndefined();
    const [sent, ...others] = bed.server.received.map(({ message }) => `${message}`);
    expect([sent, others]).toEqual([expect.stringContaining('Shall we dine?'), []]);
    await expect.poll(() => bed.onServer('Drafts'), WITHIN_UPLOAD).toEqual([]);
  }, 120_000);

  it('one sends what a telephone has written before the program was started anew', async () => {
    const [engine, other] = await computers.start();
    const [draft] = await computers.schedule(engine);
    const soon = Math.floor(Date.now() / 1000);
    await computers.setMoment(engine, draft!, { expiration: soon });
    // Then its own copy is there.
    await computers.readMoment(other, soon);
    const { network } = bed.server.smtp;
    network.offline = true;
    const sending = engine.queue('SendDraftTask', { draft });
    await expect.poll(() => network.connectionCount, WITHIN_UPLOAD).toBeGreaterThan(0);
    await writeOnTelephone(draft!);
    const subjects = () => {
      engine.send({ type: 'wake-workers' });
      return bed.stored<MessageJSON>('Message').map(({ subject }) => subject);
    };
    await expect.poll(subjects, WITHIN_UPLOAD).toEqual(['Dinner']);
    await engine.kill('SIGKILL');
    network.offline = false;
    const back = await bed.start();
    expect((await back.endOf(sending, 60_000)).error).toBeUndefined();
    const sent = bed.server.received.map(({ message }) => `${message}`);
    expect(sent).toEqual([expect.stringContaining('Shall we dine?')]);
  }, 120_000);

  it('one takes over when the other vanishes before the message has left', async () => {
    const [engine, other] = await computers.start();
    const [draft, there] = await computers.schedule(engine, other);
    const { network } = bed.server.smtp;
    network.latency = MINUTE;
    const ours = engine.queue('SendDraftTask', { draft });
    await expect.poll(() => flagsIn('Drafts')).toEqual([expect.stringContaining('quenby-sends-')]);
    await engine.kill('SIGKILL');
    network.latency = 0;

    expect((await computers.afterLongWait(other, there)).error).toBeUndefined();
    expect(bed.server.received).toHaveLength(1);

    const back = await bed.start();
    expect((await back.endOf(ours)).error).toBeUndefined();
    expect(bed.server.received).toHaveLength(1);
  }, 60_000);

  it('one forwards a message for the mail rule that both have', async () => {
    const [engine, other] = await computers.start();
    bed.server.deliver('ann@example.org', letter('Report'));
    const rule = { pluginId: 'mail-rules', v: 1, value: { forwards: true } };
    const forwardOf = async (computer: TestEngine) => {
      const { hMsgId: fwdMsgId } = await computer.waitForObject<MessageJSON>('Message');
      const draft = clientDraft('annexampleorg', { subject: 'Fwd: Report' });
      return { ...draft, fwdMsgId, metadata: [rule] };
    };
    const [draft, there] = [await forwardOf(engine), await forwardOf(other)];
    const accept = bed.server.smtp.refuse({ at: 'message', code: 451 });
    const ours = engine.queue('SendDraftTask', { draft });
    await expect
      .poll(() => flagsIn('INBOX'))
      .toEqual([expect.stringContaining('quenby-forwards-')]);
    await engine.kill('SIGKILL');
    accept();
    // As rules that forward often do.
    await bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      await program.messageMove('1:*', 'Archive');
    });

    await other.perform('SyncbackDraftTask', { draft: there });
    await other.perform('SendDraftTask', { draft: there });
    await other.waitFor(({ type, modelClass }) => type === 'unpersist' && modelClass === 'Message');
    expect(bed.server.received).toEqual([]);
    // It has died at it: the forward stands in its tasks.
    const back = await bed.start();
    expect((await back.endOf(ours)).error).toBeUndefined();
    expect(bed.server.received).toHaveLength(1);
  }, 60_000);
});
