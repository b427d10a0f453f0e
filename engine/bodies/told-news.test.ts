/*
 * Runs an engine against a test mail server and judges it by the lines it prints. A message
 * printed as fully synced and with its body counts as told. The tests let the engine get through
 * its first look at the mailbox, deliver new mail, and wait until the expected number has been
 * told. What was there before the start must not be among it.
 */
import { Transform } from 'node:stream';
import { expect, it } from 'vitest';
import { engineAccount, type TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { Network } from '../../testing/mail-server/network';
import type { FolderJSON, MessageJSON, PrintedMessageKeys } from '../model-json';

const bed = new EngineBed();

const toldBy = (engine: TestEngine) =>
  engine.lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs as (MessageJSON & PrintedMessageKeys)[])
    .filter(({ fullSyncComplete, body }) => fullSyncComplete && body);
/**
 * Counts whatever this engine has printed so far, so the number grows from one wait to the next,
 * and a message told twice counts twice.
 */
const whenTold = (engine: TestEngine, count: number) =>
  expect.poll(() => toldBy(engine).length, { timeout: 10_000 }).toBe(count);

it('tells of new mail again until the rules of the client have run', async () => {
  bed.server.deliver('ann@example.org', letter('Old'));
  let engine = await bed.start();
  await engine.waitForObject('Message');
  for (const subject of ['Sorted', 'Moved', 'Filed', 'Offer']) {
    // The second string starts with a space and so continues the first: together they are one
    // folded field. `=C3=BC` and `=C3=9F` are the UTF-8 bytes of "ü" and "ß".
    const headers = ['List-Id: =?utf-8?q?M=C3=BC=C3=9Fige?=', ' <idle.example.org>'];
    bed.server.deliver('ann@example.org', letter(subject, { headers }));
  }
  await whenTold(engine, 4);
  const sorted = toldBy(engine).find(({ subject }) => subject === 'Sorted')!;
  // Takes one of the four off the list, which leaves three to be told again after the restart.
  engine.send({ type: 'rules-have-run', ids: [sorted.id] });
  const moveAway = (subject: string) =>
    bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      await program.messageMove({ subject }, 'Archive');
    });
  await moveAway('Moved');
  const moved = toldBy(engine).find(({ subject }) => subject === 'Moved')!;
  // This move has to be known to the engine before it dies, while that of "Filed" happens behind
  // its back.
  await engine.waitForObject<MessageJSON>(
    'Message',
    ({ id, folder }) => id === moved.id && folder.path === 'Archive',
  );
  // Leaves no time to save anything on the way out: the news must be in the state file already.
  await engine.kill('SIGKILL');
  // Nobody has noticed this when the client asks again.
  await moveAway('Filed');

  engine = await bed.start();
  engine.send({ type: 'repeat-news' });
  await whenTold(engine, 3);
  for (const { headerFields } of toldBy(engine)) {
    // Mail rules ask for these, and the database doesn't have them.
    expect(headerFields).toContainEqual(['list-id', 'Müßige <idle.example.org>']);
  }
  const again = toldBy(engine).map(({ subject, hasMoved }) => [subject, hasMoved]);
  // `hasMoved` is left out, rather than false, for a message that still lies in the folder noted
  // when it was first told.
  expect(Object.fromEntries(again)).toEqual({ Moved: true, Filed: true, Offer: undefined });
});

it('has the rules sort what a mailing list brings once more, and announces none of it', async () => {
  const ann = 'ann@example.org';
  const engine = await bed.start();
  await engine.waitForObject('Folder', ({ localStatus }: FolderJSON) => !localStatus.busy);
  const write = (subject: string, from: string, to: string) =>
    letter(subject, { headers: [`From: ${from}`, `To: ${to}`] });
  const answer = write('Answer', 'ben@example.org', 'ann@example.org, choir@example.org');
  bed.server.deliver(ann, answer);
  await whenTold(engine, 1);
  bed.server.deliver(ann, write('Reminder', ann, ann));
  // Dated 48 hours back. Of the four deliveries after the first, two are to be told: one copy of
  // "Answer", and "Question".
  bed.server.deliver(ann, answer, 'INBOX', { date: new Date(Date.now() - 2 * 86_400_000) });
  bed.server.deliver(ann, answer);
  bed.server.deliver(ann, write('Question', ann, 'choir@example.org'));
  await whenTold(engine, 3);
  const told = toldBy(engine).map(({ subject }) => subject);
  expect(told.sort()).toEqual(['Answer', 'Answer', 'Question']);
  const announced = engine.lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs as (MessageJSON & PrintedMessageKeys)[])
    .filter(({ headersSyncComplete }) => headersSyncComplete);
  expect(announced.map(({ subject }) => subject)).toEqual(['Answer']);
});

it('tells of new mail also when the server keeps its header back', async () => {
  // Alters the client's commands on their way, so that the server is asked for a section it
  // doesn't know. A function, because a stream cannot be used again for another connection.
  const withoutHeaders = () =>
    new Transform({
      transform(chunk, _encoding, done) {
        done(null, String(chunk).replace('BODY.PEEK[HEADER]<', 'BODY.PEEK[HIDDEN]<'));
      },
    });
  const way = await new Network().lead(
    () => bed.server.imap,
    undefined,
    () => ({ commands: withoutHeaders() }),
  );
  const account = engineAccount(bed.server, undefined, {
    imap_host: '127.0.0.1',
    imap_port: way.port,
  });
  bed.server.deliver('ann@example.org', letter('Old'));
  const engine = await bed.start(account);
  await engine.waitForObject('Message');
  bed.server.deliver('ann@example.org', letter('New'));
  await whenTold(engine, 1);
  await way.close();
});
