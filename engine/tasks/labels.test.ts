/*
 * Runs a whole engine against a test server on which folders are labels, and compares two things
 * after each change: the labels on the server and the folders in the engine's stored rows. A test
 * first puts mail on the server, starts the engine and polls until the rows show that mail,
 * because tasks name threads and folders by stored rows. It then performs or queues a
 * ChangeFolderTask, in some tests while the connection is cut, the server refuses commands or
 * another program moves the same mail.
 */
import { expect, it } from 'vitest';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, ThreadJSON } from '../model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 20_000, interval: 200 };
const bed = new EngineBed({ gmail: {} });

const ALL = '[Gmail]/All Mail';
const IMPORTANT = '[Gmail]/Important';
const TRASH = '[Gmail]/Trash';

/**
 * Creates each label before it is used, also when an earlier call has done so already.
 */
function add(subject: string, ...labels: string[]): void {
  const mailbox = bed.server.gmail!.mailbox(ann);
  for (const label of labels) mailbox.create(label);
  mailbox.add(Buffer.from(letter(subject)), labels);
}

const onServer = (subject: string) => bed.server.gmail!.mailbox(ann).foldersOf(subject);
/**
 * Finds only what the engine has stored, so a test has to wait for mail in a folder before it
 * names that folder.
 */
const folder = (path: string) =>
  bed.stored<FolderJSON>('Folder').find(other => other.path === path)!;
const threadOf = (subject: string) =>
  bed.stored<ThreadJSON>('Thread').find(thread => thread.subject === subject);
/** Without "All Mail", unless there is nothing else: all but spam and deleted mail lies there. */
function shownIn(subject: string): string[] {
  // Folders INBOX, All Mail and Family give Family and INBOX, while All Mail alone gives itself.
  // Sorting puts "[Gmail]/..." behind names that begin with a capital letter, and expected lists
  // have to follow that order.
  const paths = (threadOf(subject)?.folders ?? []).map(({ path }) => path).sort();
  const others = paths.filter(path => path !== ALL);
  return others.length > 0 ? others : paths;
}

/**
 * Returns a function that undoes the move: it swaps the two folders and names the finished task by
 * its id. Without `from` there is no folder to go back to, so the result is then of no use as an
 * undo.
 */
async function move(
  engine: TestEngine,
  subject: string,
  to: string,
  from?: string,
): Promise<() => Promise<unknown>> {
  const threadIds = [threadOf(subject)!.id];
  const previousFolder = from && folder(from);
  const task = { threadIds, folder: folder(to), previousFolder };
  const { id, error } = await engine.perform('ChangeFolderTask', task);
  expect(error).toBeUndefined();
  const undo = { threadIds, folder: previousFolder, previousFolder: folder(to) };
  return () => engine.perform('ChangeFolderTask', { ...undo, isUndo: true, undoneTaskId: id });
}

it('shows mail in the inbox and under each of its labels', async () => {
  // IMAP writes folder names in modified UTF-7, so "Möbel" is "M&APY-bel" on the server and in the
  // stored path.
  const labels = ['Work', 'Möbel', 'Zoo', 'Family', 'Notes'].map(name =>
    name.replace('ö', '&APY-'),
  );
  for (const label of labels) add(label, 'INBOX', IMPORTANT, label);
  add('Filed', 'Work');
  add('Archived', ALL);
  await bed.start();
  for (const label of labels) {
    await expect.poll(() => shownIn(label), SOON).toEqual(['INBOX', label, IMPORTANT].sort());
  }
  await expect.poll(() => [shownIn('Filed'), shownIn('Archived')], SOON).toEqual([['Work'], [ALL]]);
  const messages = bed.stored<MessageJSON>('Message');
  // Each of the five also has two other labels, and still the inbox has to be the main folder of
  // its row.
  expect(messages.filter(message => message.folder.role === 'inbox')).toHaveLength(5);
  const amongAll = () =>
    bed
      .stored<ThreadJSON>('Thread')
      .filter(({ folders }) => folders.some(({ path }) => path === ALL));
  // Five labelled messages, one filed and one archived make seven. This needs a look of its own,
  // as shownIn hides All Mail.
  await expect.poll(amongAll, SOON).toHaveLength(7);
  const busy = () => bed.stored<FolderJSON>('Folder').filter(({ localStatus }) => localStatus.busy);
  await expect.poll(busy, SOON).toEqual([]);
});

it.each([
  // What it does, from which list, to which folder, and where it lies then.
  ['archives', 'INBOX', ALL, ['Family', IMPORTANT]],
  ['files', 'Family', 'Work', ['INBOX', 'Work', IMPORTANT]],
  ['takes the label off where the other is there already', 'Family', 'INBOX', ['INBOX', IMPORTANT]],
  ['throws away', 'Family', TRASH, [TRASH]],
  ['throws away out of all mail', ALL, TRASH, [TRASH]],
  ['files out of all mail', ALL, 'Work', ['Family', 'INBOX', 'Work', IMPORTANT]],
] as const)(
  '%s and puts it back, with all other labels in their place',
  async (_name, from, to, after) => {
    const before = ['Family', 'INBOX', IMPORTANT].sort();
    add('Picnic', ...before);
    // This letter brings the label Work into being, and the wait for it below makes sure that the
    // folder is stored before move() looks it up.
    add('Other', 'Work');
    const engine = await bed.start();
    await expect.poll(() => shownIn('Picnic'), SOON).toEqual(before);
    await expect.poll(() => shownIn('Other'), SOON).toEqual(['Work']);
    const list = () => threadOf('Picnic')!.folders.map(({ path }) => path);
    // Two of the cases start from All Mail, which shownIn leaves out, so the plain list of folders
    // is asked.
    await expect.poll(list, SOON).toContain(from);

    // Mail in the trash lies nowhere else, not even in All Mail; in the other cases the server
    // still has it there. Archiving from the inbox thus leaves Family, Important and All Mail.
    const all = to === TRASH ? [] : [ALL];
    const undo = await move(engine, 'Picnic', to, from);
    expect(onServer('Picnic')).toEqual([...after, ...all].sort());
    expect(shownIn('Picnic')).toEqual([...after].sort());

    await undo();
    expect(onServer('Picnic')).toEqual([...before, ALL].sort());
    await expect.poll(() => shownIn('Picnic'), SOON).toEqual(before);
  },
);

it('takes no label off what is archived once more, out of a search', async () => {
  add('Picnic', 'Family', IMPORTANT);
  const engine = await bed.start();
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family', IMPORTANT]);
  // With no previous folder the task names no label to take off, so Family and Important stay.
  await move(engine, 'Picnic', ALL);
  expect(onServer('Picnic')).toEqual(['Family', ALL, IMPORTANT].sort());
});

it('leaves a new answer in the inbox when its conversation is deleted among all mail', async () => {
  bed.server.deliver(
    ann,
    letter('Picnic', { headers: ['Message-ID: <picnic@example.org>'] }),
    IMPORTANT,
  );
  // Delivered without a label it lands in the inbox, and the reference makes it part of the same
  // conversation.
  bed.server.deliver(ann, letter('Re: Picnic', { headers: ['References: <picnic@example.org>'] }));
  const engine = await bed.start();
  const amongAll = () =>
    bed
      .stored<MessageJSON>('Message')
      .filter(({ otherFolders = [] }) => otherFolders.some(({ path }) => path === ALL));
  await expect.poll(amongAll, SOON).toHaveLength(2);
  // The task names the whole thread, but only the message outside the inbox may go to the trash.
  await move(engine, 'Picnic', TRASH, ALL);
  expect([onServer('Picnic'), onServer('Re: Picnic')]).toEqual([[TRASH], ['INBOX', ALL]]);
});

it('shows at once what is archived while there is no connection', async () => {
  add('Picnic', 'INBOX', 'Family');
  const engine = await bed.start();
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family', 'INBOX']);
  const { network } = bed.server.imap;
  // Set before the connections are cut, so that the engine cannot connect again in between.
  network.offline = true;
  network.cut();
  const threadIds = [threadOf('Picnic')!.id];
  const task = { threadIds, folder: folder(ALL), previousFolder: folder('INBOX') };
  // Queued and not performed, since the task cannot end before the network is back.
  const id = engine.queue('ChangeFolderTask', task);
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family']);
  network.offline = false;
  await engine.endOf(id, 60_000);
  expect(onServer('Picnic')).toEqual(['Family', ALL].sort());
});

it('takes back at once what was filed under a wrong label while there is no connection', async () => {
  add('Picnic', 'INBOX', 'Family');
  add('Other', 'Work');
  const engine = await bed.start();
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family', 'INBOX']);
  await expect.poll(() => shownIn('Other'), SOON).toEqual(['Work']);
  const { network } = bed.server.imap;
  network.offline = true;
  network.cut();
  const threadIds = [threadOf('Picnic')!.id];
  const [inbox, work] = [folder('INBOX'), folder('Work')];
  const move = { threadIds, folder: work, previousFolder: inbox };
  const undoneTaskId = engine.queue('ChangeFolderTask', move);
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family', 'Work']);
  // The undone task has not reached the server either, so the undo has to work from its stored
  // notes alone.
  const undo = { threadIds, folder: inbox, previousFolder: work, isUndo: true, undoneTaskId };
  engine.queue('ChangeFolderTask', undo);
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family', 'INBOX']);
});

it('leaves to a rule nothing that somebody has just filed', async () => {
  add('Invoice', 'INBOX', IMPORTANT);
  add('Other', 'Work');
  const engine = await bed.start();
  await expect.poll(() => shownIn('Invoice'), SOON).toEqual(['INBOX', IMPORTANT]);
  await expect.poll(() => shownIn('Other'), SOON).toEqual(['Work']);
  await bed.otherProgram(async program => {
    await program.mailboxOpen('INBOX');
    // The thread is looked up before the other program moves it, so the task rests on what the
    // engine knew until then.
    const task = { threadIds: [threadOf('Invoice')!.id], folder: folder(TRASH) };
    await program.messageMove('1:*', 'Work', { uid: true });
    // The message has left the inbox for Work by now, so a task from "Mail Rules" that expects it
    // in the inbox must not throw it away.
    await engine.perform('ChangeFolderTask', {
      ...task,
      previousFolder: folder('INBOX'),
      source: 'Mail Rules',
    });
  });
  expect(onServer('Invoice')).toEqual(['Work', ALL, IMPORTANT].sort());
  await expect.poll(() => shownIn('Invoice'), SOON).toEqual(['Work', IMPORTANT].sort());
});

it('leaves among sent mail what only the server can put there', async () => {
  bed.server.gmail!.keepSent(ann, Buffer.from(letter('Offer', { headers: [`From: ${ann}`] })));
  add('Other', 'Work');
  const sent = '[Gmail]/Sent Mail';
  const engine = await bed.start();
  await expect.poll(() => [shownIn('Offer'), shownIn('Other')], SOON).toEqual([[sent], ['Work']]);
  // Calls the returned undo at once. Work comes and goes, and the sent folder stays throughout.
  await (
    await move(engine, 'Offer', 'Work', sent)
  )();
  expect(onServer('Offer')).toEqual([ALL, sent]);
  await move(engine, 'Offer', ALL, sent);
  expect(onServer('Offer')).toEqual([ALL, sent]);
  // Unlike filing and archiving, the trash does take the message out of sent mail, and the undo
  // has to bring it back there.
  const undo = await move(engine, 'Offer', TRASH, sent);
  expect(shownIn('Offer')).toEqual([TRASH]);
  await undo();
  expect(onServer('Offer')).toEqual([ALL, sent]);
  expect(shownIn('Offer')).toEqual([sent]);
});

it('wakes only what still waits, and leaves its labels', async () => {
  for (const subject of ['Picnic', 'Done']) add(subject, 'INBOX', 'Family');
  const engine = await bed.start();
  for (const subject of ['Picnic', 'Done']) {
    await expect.poll(() => shownIn(subject), SOON).toEqual(['Family', 'INBOX']);
  }
  const snoozed = 'Quenby/Snoozed';
  for (const subject of ['Picnic', 'Done']) await move(engine, subject, snoozed, 'INBOX');
  expect(shownIn('Done')).toEqual(['Family', snoozed]);
  // Takes "Done" out of the snoozed folder behind the engine's back, so that only "Picnic" still
  // waits there.
  await bed.otherProgram(async program => {
    await program.mailboxOpen(snoozed);
    const [uid] = (await program.search({ subject: 'Done' }, { uid: true })) as number[];
    await program.messageMove([uid!], ALL, { uid: true });
  });
  const threadIds = ['Picnic', 'Done'].map(subject => threadOf(subject)!.id);
  const waking = {
    folder: folder('INBOX'),
    previousFolder: folder(snoozed),
    onlyFromPrevious: true,
  };
  const woken = await engine.perform('ChangeFolderTask', { ...waking, threadIds });
  // Both threads were named, but the finished task keeps only the one that it has moved.
  expect(woken.threadIds).toEqual([threadIds[0]]);
  expect(onServer('Picnic')).toEqual(['Family', 'INBOX', ALL].sort());
  expect(onServer('Done')).toEqual(['Family', ALL].sort());
});

it.each([
  'NO [OVERQUOTA] Account exceeded command or bandwidth limits.',
  'NO [UNAVAILABLE] Try again later',
])('keeps mail archived while the server answers "%s"', async refusal => {
  bed.server.gmail!.refusal = refusal;
  add('Picnic', 'INBOX', 'Family');
  const engine = await bed.start();
  await expect.poll(() => shownIn('Picnic'), SOON).toEqual(['Family', 'INBOX']);
  // Matches any text, and is set only after the first sync, so that the mail could be read before.
  bed.server.gmail!.throttled = /./;
  const threadIds = [threadOf('Picnic')!.id];
  const task = { threadIds, folder: folder(ALL), previousFolder: folder('INBOX') };
  const id = engine.queue('ChangeFolderTask', task);
  // A task that fails would end with an error in its row. The rejection shows that within four
  // seconds it has not ended at all.
  await expect(engine.endOf(id, 4000)).rejects.toThrow();
  expect(shownIn('Picnic')).toEqual(['Family']);
  await engine.kill();
  bed.server.gmail!.throttled = undefined;
  // The second engine takes up the stored task by the same id and finishes it.
  expect((await (await bed.start()).endOf(id)).error).toBeUndefined();
  expect(onServer('Picnic')).toEqual(['Family', ALL].sort());
});
