/*
 * Kills engines in the middle of saving and sending, then compares the database, the server's
 * folders and what the recipients got. The first suite does so for several rounds with random
 * drafts, notes what each engine had answered before it died, and lets a last engine settle
 * everything. The second puts an older database beside the current state file and expects finished
 * work to stay finished. Both need the bed to keep its files and its server from one start to the
 * next.
 */
import { cpSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { clientDraft, person } from '../../testing/client-draft';
import type { TestEngine } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, TaskJSON } from '../model-json';

/** Few, for every day. A hundred also hit the rarer moments. */
const ROUNDS = Number(process.env['CRASH_ROUNDS'] ?? 4);
const annId = 'annexampleorg';
const PATIENCE = { timeout: 20_000, interval: 300 };

interface Written {
  readonly subject: string;
  readonly hMsgId: unknown;
  /**
   * Whether sending was asked for, not whether it came about.
   */
  readonly isSent: boolean;
}

/**
 * The limit is the longest wait, not the usual one: each call waits a random part of it.
 */
const pause = (limit: number) => new Promise(resolve => setTimeout(resolve, Math.random() * limit));

/** Saves a draft twice, and sends most of them. */
function write(engine: TestEngine, subject: string): Written {
  const isSent = Math.random() < 0.7;
  const draft = clientDraft(annId, { subject, to: [person('Ben')], bcc: [person('Cem')] });
  // Shares its hMsgId with the next save but not the subject, by which isAnswered tells the two
  // apart.
  engine.queue('SyncbackDraftTask', { draft: { ...draft, subject: 'unfinished' } });
  engine.queue('SyncbackDraftTask', { draft });
  const bodies = {
    self: String(draft['body']),
    'ben@example.org': 'Ben',
    'cem@example.org': 'Cem',
  };
  // Half of the drafts carry a body for each recipient, so that a crash can also fall between Ben
  // and Cem.
  const perRecipientBodies = Math.random() < 0.5 ? { perRecipientBodies: bodies } : {};
  if (isSent) engine.queue('SendDraftTask', { draft, ...perRecipientBodies });
  return { subject, hMsgId: draft['hMsgId'], isSent };
}

/** What was written to a dying engine may be gone, but what it has answered must hold. */
function isAnswered(engine: TestEngine, { hMsgId, isSent, subject }: Written): boolean {
  // For a draft that was to be sent, an answer to its save is not enough. The task counts in
  // whatever status the engine has reported it.
  const name = isSent ? 'SendDraftTask' : 'SyncbackDraftTask';
  return engine.lines
    .filter(({ modelClass }) => modelClass === 'Task')
    .flatMap(({ modelJSONs }) => modelJSONs as TaskJSON[])
    .some(({ __cls, draft }) => {
      const told = draft as MessageJSON;
      return __cls === name && told.hMsgId === hMsgId && told.subject === subject;
    });
}

/** Where a message has to lie in the end when nobody, one or both of its recipients were reached. */
const ENDS = ['drafts', 'drafts,sent', 'sent'];

describe.each([
  ['keeps copies of what it sends', { sentCopiesIn: 'Sent' }],
  ['keeps none', {}],
])('when the server %s', (_name, options) => {
  // One bed for all rounds: each engine starts on what the killed one before it has left.
  const bed = new EngineBed(options);
  // Four rounds make 32 seconds for each poll, and the two polls together stay below the test's
  // limit of 120 seconds.
  const patience = { timeout: 20_000 + ROUNDS * 3000, interval: 500 };

  it(
    'loses nothing and sends nothing twice, whenever the engine is killed',
    async () => {
      const answered: Written[] = [];
      // Holding back the answer for up to 200 ms lets more kills fall while the outcome of a
      // sending is still open.
      bed.server.smtp.beforeAnswer = async () => void (await pause(200));
      for (let round = 0; round < ROUNDS; round++) {
        const engine = await bed.start();
        const written = [0, 1, 2].map(number => write(engine, `Message ${round}.${number}`));
        await pause(3000);
        await engine.kill('SIGKILL');
        answered.push(...written.filter(one => isAnswered(engine, one)));
        // One round in five loses the database as well, so that the next engine has to do with
        // what is kept elsewhere.
        if (Math.random() < 0.2) await bed.deleteDatabase();
      }

      await bed.start();
      const isOpen = () => bed.stored<TaskJSON>('Task').some(({ status }) => status === 'remote');
      await expect.poll(isOpen, patience).toBe(false);
      // Without its database the engine takes a while to tell what it still has to send.
      const reached = () =>
        bed.server.received.flatMap(({ to, message }) =>
          to.map(address => `${address} ${/^Subject: (.*)\r$/m.exec(message.toString())?.[1]}`),
        );

      // With copies the count of reached recipients leaves one end: 0 gives "drafts", 1
      // "drafts,sent", 2 "sent". Without copies the lower ends are allowed too, so 1 permits
      // "drafts" or "drafts,sent".
      const endsOf = (subject: string) => {
        const count = reached().filter(text => text.endsWith(` ${subject}`)).length;
        // Without copies nobody can know whether the recipient at the moment of a crash was reached.
        return ENDS.slice('sentCopiesIn' in options ? count : 0, count + 1);
      };

      const misplaced = async () => {
        // Marked as deleted, a message is gone, also when nobody was left to sweep it out.
        const lying = async (folder: string) =>
          (await bed.onServer(folder)).filter(({ flags }) => !flags.includes('\\Deleted'));
        const [drafts, sent] = [await lying('Drafts'), await lying('Sent')];
        const messages = bed.stored<MessageJSON>('Message');
        return answered.flatMap(({ subject }) => {
          const isIt = (message: { subject: string }) => message.subject === subject;
          const here = messages.filter(isIt).map(({ draft }) => (draft ? 'drafts' : 'sent'));
          const there = [
            ...drafts.filter(isIt).map(() => 'drafts'),
            ...sent.filter(isIt).map(() => 'sent'),
          ];
          // Both lists come out with drafts before sent, so they compare as text. A duplicate
          // gives "sent,sent", which is no permitted end.
          const [end, endThere] = [here.sort().join(), there.join()];
          if (endsOf(subject).includes(end) && end === endThere) return [];
          return [`${subject}: here ${end}, on the server ${endThere}`];
        });
      };
      await expect.poll(misplaced, patience).toEqual([]);
      // Each entry is an address with a subject, so a set of the same size means that nobody got a
      // message twice. This covers unanswered drafts too.
      expect(reached()).toHaveLength(new Set(reached()).size);
    },
    60_000 + ROUNDS * 15_000,
  );
});

describe('after a power cut', () => {
  const bed = new EngineBed();

  it('shows what was sent or deleted right before neither as a draft nor as under way', async () => {
    const engine = await bed.start();
    await engine.waitForObject<FolderJSON>('Folder', ({ role }) => role === 'drafts');
    const [lunch, unwanted] = ['Lunch', 'Unwanted'].map(subject => clientDraft(annId, { subject }));
    for (const draft of [lunch, unwanted]) await engine.perform('SyncbackDraftTask', { draft });
    const isUnwanted = ({ subject }: MessageJSON) => subject === 'Unwanted';
    const { id } = await engine.waitForObject<MessageJSON>('Message', isUnwanted);

    // The database loses its last seconds then, and the state file nothing.
    const older = join(bed.configDir, 'older');
    const copyDatabase = (from: string, to: string) => {
      const names = readdirSync(from).filter(name => name.startsWith('larchfield'));
      for (const name of names) cpSync(join(from, name), join(to, name));
    };
    // At this moment the task of sending is open and the other draft not yet deleted, which is
    // just what the older database has to believe.
    bed.server.smtp.beforeAnswer = () => {
      mkdirSync(older);
      copyDatabase(bed.configDir, older);
    };
    await engine.perform('SendDraftTask', { draft: lunch });
    await engine.perform('DestroyDraftTask', { messageIds: [id] });
    await expect.poll(() => bed.onServer('Sent'), PATIENCE).toHaveLength(1);
    await new Promise(resolve => setTimeout(resolve, 500));
    await engine.kill('SIGKILL');
    // Clears the newer files first, so that none of them stays beside the older ones.
    await bed.deleteDatabase();
    copyDatabase(older, bed.configDir);
    // Makes sure that the older database really shows the sending as under way. Otherwise the rest
    // would prove nothing.
    expect(bed.stored<TaskJSON>('Task')).toContainEqual(
      expect.objectContaining({ status: 'remote' }),
    );

    await bed.start();
    const known = () =>
      bed.stored<MessageJSON>('Message').map(({ draft, subject }) => ({ draft, subject }));
    await expect.poll(known, PATIENCE).toEqual([{ draft: false, subject: 'Lunch' }]);
    const isOpen = () => bed.stored<TaskJSON>('Task').some(({ status }) => status === 'remote');
    // Looked at once, without a poll: when Lunch shows as sent, its task must be closed already.
    expect(isOpen()).toBe(false);
  });
});
