/*
 * Runs the engine against a test mail server while a second IMAP client changes the same mailbox,
 * then checks what the engine stores and what it announces as new. A test delivers mail, starts
 * the engine, makes its change through `bed.otherProgram` and polls the database or the printed
 * lines until they agree. Several tests stop the engine, or edit its files behind its back, to
 * bring about a state that is hard to reach otherwise. The expected counts are totals of the whole
 * database, so each test relies on beginning with an empty mailbox.
 */
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import type { ImapFlow } from 'imapflow';
import { describe, expect, it } from 'vitest';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import { laptopWithDraft, lunch, saveOnTelephone } from '../../testing/telephone';
import type { FolderJSON, MessageJSON, PrintedMessageKeys, ThreadJSON } from '../model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 15_000 };

/**
 * Used with `every`, this also holds for an empty list of folders, so those tests wait for stored
 * messages first. Otherwise they could go on before anything has been read.
 */
const isRead = ({ localStatus }: FolderJSON) => !localStatus.busy;
/**
 * Taken from the lines the engine has printed since its start, not from the database, so an
 * announcement counts even if the message changes later. A subject appears once for each line that
 * announces it.
 */
const announced = ({ lines }: TestEngine) =>
  lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs as (MessageJSON & PrintedMessageKeys)[])
    .filter(message => message.headersSyncComplete || message.fullSyncComplete)
    .map(({ subject }) => subject);

// The second value lists the IMAP capabilities the server leaves out. CONDSTORE lets a client ask
// for flag changes since a known state, QRESYNC also reports removed messages, and IDLE lets the
// server push. With fewer of them the engine must find the same changes by comparing.
describe.each([
  ['tells what changed', []],
  ['does not tell what was removed', ['QRESYNC']],
  ['counts no changes and stays silent', ['CONDSTORE', 'QRESYNC', 'IDLE']],
])('with a server that %s', (_name, without) => {
  const bed = new EngineBed({ imap: { without } });
  const stored = () => bed.stored<MessageJSON>('Message');
  const messageNamed = (name: string) => stored().find(({ subject }) => subject === name);

  it('follows what other programs do with the mail', async () => {
    for (const subject of ['Starred', 'Moved', 'Deleted']) bed.server.deliver(ann, letter(subject));
    const engine = await bed.start();
    await expect.poll(() => stored().length, SOON).toBe(3);
    // Kept to compare identities at the end: a moved message must still be the same object to the
    // client.
    const before = stored();
    await expect.poll(() => bed.stored<FolderJSON>('Folder').every(isRead), SOON).toBe(true);

    await bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      // The search gives sequence numbers, which shift when a message leaves the folder, so each
      // one is looked up just before its use. With the three at 1, 2 and 3, moving the second
      // turns the third into number 2.
      const find = async (subject: string) => String(await program.search({ subject }));
      await program.messageFlagsAdd(await find('Starred'), ['\\Flagged', '\\Seen']);
      await program.messageMove(await find('Moved'), 'Archive');
      await program.messageDelete(await find('Deleted'));
    });
    // Without IDLE the server cannot push anything, so the engine is told to look.
    if (without.includes('IDLE')) engine.send({ type: 'wake-workers' });
    await expect
      .poll(() => messageNamed('Starred'), SOON)
      .toMatchObject({ starred: true, unread: false });
    await expect
      .poll(() => messageNamed('Moved'), SOON)
      .toMatchObject({ folder: { role: 'archive' } });
    // Woken once more before the deletion is looked for, so the test does not demand that one
    // round finds both the move and the removal.
    if (without.includes('IDLE')) engine.send({ type: 'wake-workers' });
    await expect.poll(() => messageNamed('Deleted'), SOON).toBeUndefined();
    const kept = before.filter(({ subject }) => subject !== 'Deleted');
    // Sets, because the order of rows does not matter. The moved message has to keep its id; a
    // removal followed by a fresh copy would fail here.
    expect(new Set(stored().map(({ id }) => id))).toEqual(new Set(kept.map(({ id }) => id)));
    expect(bed.stored('Thread')).toHaveLength(2);
    // Neither the mail that was there at the start nor the moved message may count as new.
    expect(announced(engine)).toEqual([]);
  }, 60_000);
});

describe('with mail that another device takes back into the inbox', () => {
  const bed = new EngineBed();

  it('never shows it twice', async () => {
    bed.server.deliver(ann, letter('Taken back'));
    const engine = await bed.start();
    const { id } = await engine.waitForObject<MessageJSON>('Message');
    await expect.poll(() => bed.stored<FolderJSON>('Folder').every(isRead), SOON).toBe(true);
    const move = (from: string, to: string) =>
      bed.otherProgram(async program => {
        await program.mailboxOpen(from);
        await program.messageMove('1:*', to);
      });
    await move('INBOX', 'Archive');
    await engine.waitForObject<MessageJSON>('Message', ({ folder }) => folder.role === 'archive');
    // The lines up to here tell of the way to the archive; the check below concerns the way back.
    const start = engine.lines.length;
    await move('Archive', 'INBOX');
    // Lines of every type are kept, so even the removal of a short-lived second copy would show up
    // under its foreign id.
    const since = () =>
      engine.lines.slice(start).flatMap(({ modelClass, modelJSONs }) => {
        return modelClass === 'Message' ? (modelJSONs as MessageJSON[]) : [];
      });
    await expect
      .poll(() => since().some(({ folder }) => folder?.role === 'inbox'), SOON)
      .toBe(true);
    expect(since().filter(message => message.id !== id)).toEqual([]);
  }, 60_000);
});

describe('with a server that counts no changes', () => {
  const bed = new EngineBed({ imap: { without: ['CONDSTORE', 'QRESYNC', 'IDLE'] } });

  it('sees also on old mail what another program has marked', async () => {
    // The marks go to UIDs 1 to 3, the oldest of 1010 messages, so looking through the latest
    // arrivals alone would miss them.
    for (let i = 0; i < 1010; i++) bed.server.deliver(ann, letter(`Message ${i}`), 'Projects');
    const engine = await bed.start();
    await expect.poll(() => bed.stored('Message').length, SOON).toBe(1010);
    await expect.poll(() => bed.stored<FolderJSON>('Folder').every(isRead), SOON).toBe(true);
    await bed.otherProgram(async program => {
      await program.mailboxOpen('Projects');
      // The two ranges overlap to give every combination: UID 1 is starred, UID 2 is starred and
      // read, UID 3 is read.
      await program.messageFlagsAdd('1,2', ['\\Flagged'], { uid: true });
      await program.messageFlagsAdd('2,3', ['\\Seen'], { uid: true });
    });
    engine.send({ type: 'wake-workers' });
    // Untouched messages drop out, so the exact comparison below also shows that none of the other
    // 1007 has changed.
    const marked = () =>
      bed
        .stored<MessageJSON>('Message')
        .filter(({ starred, unread }) => starred || !unread)
        .map(({ subject, starred, unread }) => [subject, starred, unread])
        .sort();
    await expect.poll(marked, SOON).toEqual([
      ['Message 0', true, true],
      ['Message 1', true, false],
      ['Message 2', false, false],
    ]);
  }, 60_000);
});

describe('with any server', () => {
  const bed = new EngineBed();
  const stored = () => bed.stored<MessageJSON>('Message');
  const messageNamed = (name: string) => stored().find(({ subject }) => subject === name);

  it('announces no old mail that another program moves into the inbox', async () => {
    const engine = await bed.start();
    const inbox = () => bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'inbox');
    // The value is undefined until the inbox is stored, which does not equal false, so the poll
    // also waits for the folder to appear.
    await expect.poll(() => inbox()?.localStatus.busy, SOON).toBe(false);
    await bed.otherProgram(program =>
      // From a folder that nobody has read yet: its identity is unknown.
      program.append('INBOX', letter('Old'), [], new Date('2020-02-02')),
    );
    bed.server.deliver(ann, letter('New'));
    await expect.poll(() => announced(engine), SOON).toContain('New');
    // Both must have arrived before the absence of an announcement means anything; otherwise the
    // old one might merely be late.
    await expect.poll(() => stored().length, SOON).toBe(2);
    expect(announced(engine)).not.toContain('Old');
  }, 60_000);

  it('announces no old mail that is moved while a deleted database is made anew', async () => {
    const first = await bed.start();
    await first.waitForObject<FolderJSON>('Folder', isRead);
    await first.kill();
    // The state file stays, and with it the record of when each folder was first seen.
    await bed.deleteDatabase();
    // The account has been here for a month.
    const state = new Sqlite(join(bed.configDir, 'drovan-annexampleorg.state'));
    // The file can be opened here because the killed engine has given up its lock. `since` is in
    // Unix seconds, so 30 * 86400 takes it back by 2,592,000.
    state.exec('UPDATE FirstSight SET since = since - 30 * 86400');
    state.close();
    const second = await bed.start();
    await second.waitForObject<FolderJSON>('Folder', isRead);
    // With `since` a month back, five hours ago is later than its limit, so `isFromBefore` does
    // not recognise this message as old. Its age has to be told in another way.
    const hoursAgo = new Date(Date.now() - 5 * 3_600_000);
    await bed.otherProgram(program =>
      // From a folder that has not been read again: its identity is unknown.
      program.append('INBOX', letter('Old'), [], hoursAgo),
    );
    // Mail in the sent folder is stored but must not be announced, even though it arrives after
    // the rebuild.
    bed.server.deliver(ann, letter('From another address of Ann'), 'Sent');
    bed.server.deliver(ann, letter('New'));
    second.send({ type: 'wake-workers' });
    await expect.poll(() => announced(second), SOON).toContain('New');
    await expect.poll(() => stored().length, SOON).toBe(3);
    // A set, since one message may be announced in more than one line. The three stored messages
    // must yield this one subject.
    expect(new Set(announced(second))).toEqual(new Set(['New']));
  }, 60_000);

  it('keeps its messages when the server numbers them anew', async () => {
    for (let i = 0; i < 30; i++) bed.server.deliver(ann, letter(`Message ${i}`));
    const first = await bed.start();
    await expect.poll(() => stored().length, SOON).toBe(30);
    const before = stored();
    first.send({ type: 'need-bodies', ids: [before[0]!.id] });
    await first.waitForObject<PrintedMessageKeys>('Message', ({ body }) => body !== undefined);
    // Stopped, so that the engine sees neither the deletion nor the renumbering happen and meets
    // both at its next start.
    await first.kill();

    await bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      await program.messageDelete('1:3');
    });
    bed.server.mailbox(ann).renumber('INBOX');
    const engine = await bed.start();
    await expect.poll(() => stored().length, SOON).toBe(27);
    const ids = new Set(before.map(({ id }) => id));
    // Together with the count of 27, this shows that the remaining messages were recognised by
    // something other than their UIDs.
    expect(stored().filter(({ id }) => !ids.has(id))).toEqual([]);
    expect(bed.stored<ThreadJSON>('Thread')).toHaveLength(27);
    // A changed `uidValidity` makes `firstNewUid` fall back to the folder's current `uidNext`,
    // which puts all 27 below the mark. The delivery that follows lies above it and must be
    // announced.
    expect(announced(engine)).toEqual([]);
    bed.server.deliver(ann, letter('New'));
    await expect.poll(() => announced(engine), SOON).toContain('New');
  }, 60_000);

  it('misses no mark that another program sets while the mailbox is being read', async () => {
    for (let i = 0; i < 900; i++) bed.server.deliver(ann, letter(`Message ${i}`));
    await bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      const engine = await bed.start();
      // The marks have to fall in the middle of the first reading: some messages are stored
      // without the star by now, while others are yet to be fetched.
      await expect.poll(() => stored().length, SOON).toBeGreaterThan(200);
      await program.messageFlagsAdd('1:*', ['\\Flagged']);
      await expect.poll(() => stored().length, SOON).toBe(900);
      engine.send({ type: 'wake-workers' });
    });
    const unmarked = () => stored().filter(({ starred }) => !starred).length;
    await expect.poll(unmarked, SOON).toBe(0);
  }, 60_000);

  it('mistakes no message for another that has got its number', async () => {
    const subjects = ['One', 'Two', 'Three', 'Four'];
    for (const subject of subjects) {
      bed.server.deliver(ann, letter(subject, { text: `This is ${subject}` }), 'Projects');
    }
    const engine = await bed.start();
    const hasAllTexts = ({ path, localStatus }: FolderJSON) =>
      path === 'Projects' && localStatus.bodiesPresent === 4;
    // Waits until all four texts are there, so that fetching ahead does not put one back after the
    // rows are deleted.
    await expect.poll(() => bed.stored<FolderJSON>('Folder').some(hasAllTexts), SOON).toBe(true);
    // Picks the id of one message and the thread of the next, both noted before the numbers
    // change.
    const [{ id }, { threadId }] = ['Two', 'Three'].map(name => messageNamed(name)!);
    const database = new Sqlite(join(bed.configDir, 'larchfield.db'));
    // As if it had not been fetched ahead.
    database.exec('DELETE FROM MessageBody');
    database.close();
    await bed.otherProgram(async program => {
      await program.mailboxOpen('Projects');
      await program.messageDelete('1');
    });
    // Counted from 1, the three that are left become 1, 2 and 3, so the old number of "Two" now
    // belongs to "Three". Trusting stored numbers would fetch the text of "Three" and move "Four".
    bed.server.mailbox(ann).renumber('Projects');

    engine.send({ type: 'need-bodies', ids: [id] });
    const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
    await engine.perform('ChangeFolderTask', { threadIds: [threadId], folder });
    // The array must match in length too, so exactly one message, and the right one, has reached
    // the archive.
    expect(await bed.onServer('Archive')).toMatchObject([{ subject: 'Three' }]);
    const { body } = await engine.waitForObject<PrintedMessageKeys>(
      'Message',
      message => message.body !== undefined,
    );
    expect(body).toContain('This is Two');
  }, 60_000);

  it('follows renamed and deleted folders', async () => {
    for (const subject of ['Kept', 'Kept too']) {
      bed.server.deliver(ann, letter(subject), 'Projects/Harbour', { flags: ['\\Seen'] });
    }
    bed.server.deliver(ann, letter('Gone'), 'Old', { flags: [] });
    const engine = await bed.start();
    await expect.poll(() => stored().length, SOON).toBe(3);
    const threads = bed.stored<ThreadJSON>('Thread');
    // Noted before the rename, because the folder gets a new id with its new path.
    const old = bed.stored<FolderJSON>('Folder').find(({ path }) => path === 'Projects/Harbour')!;

    await bed.otherProgram(async program => {
      await program.mailboxRename('Projects/Harbour', 'Projects/Möle');
      await program.mailboxDelete('Old');
    });
    engine.send({ type: 'wake-workers' });
    const renamed = await engine.waitForObject<FolderJSON & { was?: string }>(
      'Folder',
      ({ was }) => was !== undefined,
    );
    // IMAP writes mailbox names in modified UTF-7, where "ö" becomes "&APY-". `was` ties the new
    // folder to the id it had before.
    expect(renamed).toMatchObject({ path: 'Projects/M&APY-le', was: old.id });
    await engine.waitFor(
      ({ type, modelJSONs }) => type === 'unpersist' && modelJSONs[0].id === old.id,
    );
    const isKept = ({ subject }: { subject: string }) => subject !== 'Gone';
    // The threads keep their ids and differ in their folder alone. The one from the deleted folder
    // is left out, as it must be gone.
    const now = threads.filter(isKept).map(({ id }) => ({ id, folders: [{ id: renamed.id }] }));
    // `toMatchObject` compares arrays place by place, so both sides are brought into the same
    // order.
    const byId = (a: { id: string }, b: { id: string }) => (a.id < b.id ? -1 : 1);
    await expect
      .poll(() => bed.stored<ThreadJSON>('Thread').sort(byId), SOON)
      .toMatchObject(now.sort(byId));
    expect(stored().every(({ folder }) => folder.id === renamed.id)).toBe(true);
  }, 60_000);

  it.each([
    ['moved', (program: ImapFlow) => program.messageMove('1', 'Archive')],
    [
      'filed in a renamed folder',
      (program: ImapFlow) => program.mailboxRename('Projects', 'Plans'),
    ],
    [
      'filed in a folder whose name another has taken',
      async (program: ImapFlow) => {
        // Afterwards the known path leads to a different folder holding a different message. Going
        // by the path alone would show "Not this".
        await program.mailboxRename('Projects', 'Plans');
        await program.mailboxCreate('Projects');
        await program.append('Projects', letter('Another', { text: 'Not this' }));
      },
    ],
  ])(
    'shows the text of a message that was just %s',
    async (_name, change) => {
      bed.server.deliver(ann, letter('Opened'), 'Projects');
      const engine = await bed.start();
      await expect.poll(() => stored().length, SOON).toBe(1);
      await expect.poll(() => bed.stored<FolderJSON>('Folder').every(isRead), SOON).toBe(true);
      const [{ id }] = stored() as [MessageJSON];
      const database = new Sqlite(join(bed.configDir, 'larchfield.db'));
      // The text must have been stored before it is deleted, or a fetch still under way could
      // write it afterwards.
      const hasText = () => database.prepare('SELECT 1 FROM MessageBody').get() !== undefined;
      await expect.poll(hasText, SOON).toBe(true);
      // As if it had not been fetched ahead.
      database.exec('DELETE FROM MessageBody');
      database.close();
      await bed.otherProgram(async program => {
        await program.mailboxOpen('Projects');
        await change(program);
      });
      // Sent right after the change and without waking the workers, so the engine may still hold
      // the former place of the message.
      engine.send({ type: 'need-bodies', ids: [id] });
      const { body } = await engine.waitForObject<MessageJSON & PrintedMessageKeys>(
        'Message',
        message => message.id === id && message.body !== undefined,
      );
      expect(body).toContain('Hello Ann');
    },
    60_000,
  );

  it('finds a message that an answer of the server has left out', async () => {
    for (const subject of ['One', 'Left out']) bed.server.deliver(ann, letter(subject));
    const first = await bed.start();
    await first.waitForObject<FolderJSON>('Folder', isRead);
    await expect.poll(() => stored().length, SOON).toBe(2);
    await first.kill();
    // Read before the rows go, since the statements below need both ids.
    const { id, threadId } = stored().find(({ subject }) => subject === 'Left out')!;
    const database = new Sqlite(join(bed.configDir, 'larchfield.db'));
    // Removes the message from the client's tables and from the engine's own, as if the server had
    // never mentioned it. Nothing changes on the server, so the next engine has to notice the gap
    // by itself.
    database.exec(`DELETE FROM Message WHERE id = '${id}'; DELETE FROM Thread WHERE id = '${threadId}';
      DELETE FROM EngineMessage WHERE id = '${id}'; DELETE FROM EnginePlace WHERE messageId = '${id}'`);
    database.close();
    await bed.start();
    await expect.poll(() => stored().length, SOON).toBe(2);
  }, 60_000);

  it('shows within seconds what is filed into a folder that the person has in view', async () => {
    bed.server.deliver(ann, letter('First'), 'Projects');
    const engine = await bed.start();
    const subjects = () => bed.stored<MessageJSON>('Message').map(({ subject }) => subject);
    await expect.poll(subjects, SOON).toEqual(['First']);
    await expect.poll(() => bed.stored<FolderJSON>('Folder').every(isRead), SOON).toBe(true);
    const ids = bed
      .stored<FolderJSON>('Folder')
      .filter(({ path }) => path === 'Projects')
      .map(({ id }) => id);
    for (const subject of ['Second', 'Third']) {
      bed.server.deliver(ann, letter(subject), 'Projects');
      // Each poll sends the request again, as a client does that keeps the folder in view, and
      // then reads what is stored.
      const look = () => {
        engine.send({ type: 'look-at-folders', ids });
        return subjects();
      };
      await expect.poll(look, SOON).toContain(subject);
    }
  });

  it('shows one draft to whoever has them in view while a telephone writes it', async () => {
    const { laptop } = await laptopWithDraft(bed);
    const ids = bed
      .stored<FolderJSON>('Folder')
      .flatMap(({ id, role }) => (role === 'drafts' ? id : []));
    for (const text of ['At one?', 'At two?']) {
      // The slice takes the word out of the text, "one" from "At one?" and "two" from "At two?",
      // so each save goes by a name of its own.
      await saveOnTelephone(bed, () => lunch(`${text.slice(3, 6)}@telephone`, text));
      const look = () => {
        laptop.send({ type: 'look-at-folders', ids });
        return stored().map(({ snippet }) => snippet);
      };
      // The whole list must equal this one snippet: a leftover of the former version beside the
      // new one would fail.
      await expect.poll(look, SOON).toEqual([text]);
    }
  });

  it('notices new mail after the connection has died without a word', async () => {
    const engine = await bed.start();
    await engine.waitForObject<FolderJSON>('Folder', isRead);
    bed.server.imap.network.silence();
    bed.server.deliver(ann, letter('After'));
    engine.send({ type: 'wake-workers' });
    // A silent connection brings no error, just a missing answer, so this takes longer to notice
    // than `SOON` allows.
    await expect.poll(() => announced(engine), { timeout: 25_000 }).toContain('After');
  }, 60_000);
});
