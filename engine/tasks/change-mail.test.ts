import { describe, expect, it } from 'vitest';
import type { TestEngine } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, FolderRole, MessageJSON, TaskJSON, ThreadJSON } from '../model-json';

const ann = 'ann@example.org';
let taskNumber = 0;

function queue(engine: TestEngine, className: string, fields: object): string {
  const id = `local-${taskNumber++}`;
  const task = { id, aid: 'annexampleorg', status: 'local', ...fields, __cls: className };
  engine.send({ type: 'queue-task', task });
  return id;
}

const finished = (engine: TestEngine, id: string) =>
  engine.waitForObject<TaskJSON>('Task', task => task.id === id && task.status === 'complete');

describe.each([
  ['a complete server', []],
  ['a server without MOVE and UIDPLUS', ['MOVE', 'UIDPLUS']],
])('on %s', (_name, without) => {
  const bed = new EngineBed({ imap: { without } });

  it('moves a conversation at once, then on the server, and keeps its id', async () => {
    bed.server.deliver(ann, letter('To be archived'));
    const engine = await bed.start();
    const thread = await engine.waitForObject<ThreadJSON>('Thread');
    const archive = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');

    const id = queue(engine, 'ChangeFolderTask', { threadIds: [thread.id], folder: archive });
    const moved = await engine.waitForObject<ThreadJSON>(
      'Thread',
      ({ folders }) => folders[0]?.role === 'archive',
    );
    expect(moved.id).toBe(thread.id);
    expect((await finished(engine, id)).error).toBeUndefined();
    expect(await bed.onServer('INBOX')).toEqual([]);
    expect(await bed.onServer('Archive')).toEqual([{ subject: 'To be archived', flags: [] }]);
    expect(bed.stored<MessageJSON>('Message')).toHaveLength(1);
  });

  it('leaves alone what another program has marked as deleted', async () => {
    bed.server.deliver(ann, letter('Moved'));
    bed.server.deliver(ann, letter('Marked elsewhere'), 'INBOX', { flags: ['\\Deleted'] });
    const engine = await bed.start();
    const { id } = await engine.waitForObject<ThreadJSON>('Thread');
    const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
    await engine.perform('ChangeFolderTask', { threadIds: [id], folder });
    const left = (await bed.onServer('INBOX')).map(({ subject }) => subject);
    expect(left).toContain('Marked elsewhere');
    expect(bed.stored('Message')).toMatchObject([{ folder: { role: 'archive' } }]);
  });
});

describe('in a full mailbox without MOVE', () => {
  const bed = new EngineBed({ imap: { quota: '1K', without: ['MOVE'] } });

  it('puts a message back that the server does not move', async () => {
    bed.server.deliver(ann, letter('Large', { text: 'a'.repeat(2000) }));
    const engine = await bed.start();
    const { id } = await engine.waitForObject<ThreadJSON>('Thread');
    const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
    const task = await engine.perform('ChangeFolderTask', { threadIds: [id], folder });
    expect(task.error).toMatchObject({ key: 'no-room' });
    expect(bed.stored('Thread')).toMatchObject([{ folders: [{ role: 'inbox' }] }]);
    expect(await bed.onServer('INBOX')).toHaveLength(1);
  });

  it('deletes nothing with the rest of the trash that was to be taken out of there before', async () => {
    bed.server.deliver(ann, letter('Rescued', { text: 'a'.repeat(2000) }), 'Trash');
    bed.server.deliver(ann, letter('Rubbish'), 'Trash');
    const engine = await bed.start();
    await expect.poll(() => bed.stored('Message').length).toBe(2);
    const folders = bed.stored<FolderJSON>('Folder');
    const [inbox, trash] = ['inbox', 'trash'].map(name =>
      folders.find(({ role }) => role === name),
    );
    const rescued = bed
      .stored<MessageJSON>('Message')
      .filter(({ subject }) => subject === 'Rescued')
      .map(({ id }) => id);
    const rescue = engine.queue('ChangeFolderTask', { messageIds: rescued, folder: inbox });
    await engine.perform('ExpungeAllInFolderTask', { folder: trash });
    expect((await engine.endOf(rescue)).error).toBeTruthy();
    expect(await bed.onServer('Trash')).toMatchObject([{ subject: 'Rescued' }]);
  });

  it('deletes no folder that still has mail which was to be taken out of there before', async () => {
    bed.server.deliver(ann, letter('Rescued', { text: 'a'.repeat(2000) }), 'Projects');
    const engine = await bed.start();
    const { id } = await engine.waitForObject<MessageJSON>('Message');
    const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
    engine.queue('ChangeFolderTask', { messageIds: [id], folder });
    const { error } = await engine.perform('DestroyCategoryTask', { path: 'Projects' });
    expect(error).toBeTruthy();
    expect(await bed.onServer('Projects')).toMatchObject([{ subject: 'Rescued' }]);
  });
});

describe('in a folder of somebody else, on a server without MOVE', () => {
  const bed = new EngineBed({ imap: { hasFolderRights: true, without: ['MOVE'] } });

  // The server says yes to each of these changes of marks, and does nothing.
  it.each([
    ['unread', 'lr', 'ChangeUnreadTask', { unread: true }],
    ['unread, though it may have any other mark', 'lrw', 'ChangeUnreadTask', { unread: true }],
    ['without its star', 'lrs', 'ChangeStarredTask', { starred: false }],
    ['elsewhere', 'lrws', 'ChangeFolderTask', { folder: { path: 'Archive' } }],
  ])('never shows mail %s that has to stay as it is', async (_, rights, task, change) => {
    const flags = ['\\Flagged', '\\Seen'] as const;
    bed.server.deliver(ann, letter('Rota'), 'Shared', { flags });
    await bed.giveRights('Shared', rights);
    const engine = await bed.start();
    const { id, folder } = await engine.waitForObject<MessageJSON>('Message');
    const { error } = await engine.perform(task, { messageIds: [id], ...change });
    expect(error).toMatchObject({ key: 'no-right' });
    expect(bed.stored('Message')).toMatchObject([{ folder, unread: false, starred: true }]);
    expect(await bed.onServer('Shared')).toEqual([{ subject: 'Rota', flags }]);
    expect(await bed.onServer('Archive')).toEqual([]);
  });
});

describe('changes of mail', () => {
  const bed = new EngineBed();
  const stored = () => bed.stored<MessageJSON>('Message');
  const messageNamed = (name: string) => stored().find(({ subject }) => subject === name)!;
  const folder = (name: FolderJSON['role']) =>
    bed.stored<FolderJSON>('Folder').find(({ role }) => role === name);

  it('stars and reads conversations', async () => {
    bed.server.deliver(ann, letter('Important'));
    const engine = await bed.start();
    const { id: threadId } = await engine.waitForObject<ThreadJSON>('Thread');
    const threadIds = [threadId, 'never-heard-of'];
    await finished(engine, queue(engine, 'ChangeStarredTask', { threadIds, starred: true }));
    await finished(engine, queue(engine, 'ChangeUnreadTask', { threadIds, unread: false }));
    expect(bed.stored<ThreadJSON>('Thread')).toMatchObject([{ starred: true, unread: false }]);
    expect(await bed.onServer('INBOX')).toMatchObject([{ flags: ['\\Flagged', '\\Seen'] }]);
  });

  it('moves many messages by commands that are short enough for every server', async () => {
    for (let i = 0; i < 1010; i++) bed.server.deliver(ann, letter(`Message ${i}`), 'Projects');
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 15_000 }).toBe(1010);
    const isMeant = ({ subject }: MessageJSON) => /[02468]$/.test(subject);
    const messageIds = stored()
      .filter(isMeant)
      .map(({ id }) => id);
    const counts: number[] = [];
    bed.server.imap.network.beforeCommand = text => {
      const [, uids] = / UID MOVE (\S+) /.exec(text) ?? [];
      if (uids) counts.push(uids.split(',').length);
    };
    await engine.perform('ChangeFolderTask', { messageIds, folder: folder('archive') });
    expect(Math.max(...counts)).toBeLessThanOrEqual(500);
    expect(await bed.onServer('Archive')).toHaveLength(505);
    expect(stored().filter(message => message.folder.role === 'archive')).toHaveLength(505);
  });

  it('finds a message that another program has moved', async () => {
    bed.server.deliver(ann, letter('Wanderer'), 'Projects');
    bed.server.deliver(ann, letter('Other'), 'Later');
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(2);
    const { id, threadId } = messageNamed('Wanderer');
    await bed.otherProgram(async program => {
      await program.mailboxOpen('Projects');
      await program.messageMove('1', 'Later');
    });
    await engine.perform('ChangeFolderTask', { threadIds: [threadId], folder: folder('archive') });
    expect(await bed.onServer('Archive')).toMatchObject([{ subject: 'Wanderer' }]);
    expect(await bed.onServer('Later')).toMatchObject([{ subject: 'Other' }]);
    expect(messageNamed('Wanderer')).toMatchObject({ id, folder: { role: 'archive' } });
  });

  it.each([
    ['starring', 'ChangeStarredTask', 'Archive', ['\\Flagged']],
    ['reading', 'ChangeUnreadTask', 'Archive', ['\\Seen']],
    ['moving', 'ChangeFolderTask', 'Trash', []],
  ])(
    'loses no %s of a message that another program moves just now',
    async (_, task, end, flags) => {
      bed.server.deliver(ann, letter('Wanderer'));
      const engine = await bed.start();
      const { id } = await engine.waitForObject<MessageJSON>('Message');
      // The engine has the inbox open all the time, and is told of a removal only with its next question.
      await bed.otherProgram(async program => {
        await program.mailboxOpen('INBOX');
        await program.messageMove('1', 'Archive');
        const change = { starred: true, unread: false, folder: folder('trash') };
        await engine.perform(task, { messageIds: [id], ...change });
      });
      expect(await bed.onServer(end)).toEqual([{ subject: 'Wanderer', flags }]);
    },
  );

  it('stars a conversation that has left its folder and was not found in another one yet', async () => {
    bed.server.deliver(ann, letter('Wanderer'));
    const engine = await bed.start();
    const { id } = await engine.waitForObject<ThreadJSON>('Thread');
    const isRead = () => bed.stored<FolderJSON>('Folder').every(item => !item.localStatus.busy);
    await expect.poll(isRead, { timeout: 9000 }).toBe(true);
    await bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      await program.messageMove('1', 'Archive');
    });
    await engine.waitForObject<ThreadJSON>('Thread', ({ folders }) => folders.length === 0);
    await engine.perform('ChangeStarredTask', { threadIds: [id], starred: true });
    expect(await bed.onServer('Archive')).toEqual([{ subject: 'Wanderer', flags: ['\\Flagged'] }]);
  });

  it.each([
    ['ChangeFolderTask', 1, 'Archive', ['\\Flagged', '\\Seen']],
    ['ChangeUnreadTask', 2, 'INBOX', ['\\Flagged']],
  ])('does a %s where a moved message counts as two', async (task, count, end, flags) => {
    bed.server.deliver(ann, letter('Wanderer'), 'Projects');
    const first = await bed.start();
    const { id } = await first.waitForObject<MessageJSON>('Message');
    await first.kill('SIGKILL');
    await bed.otherProgram(async program => {
      await program.mailboxOpen('Projects');
      await program.messageFlagsAdd('1', ['\\Seen']);
    });
    // The next one looks at all folders when it starts, and then not for a while.
    const engine = await bed.start();
    await expect.poll(() => stored()[0]?.unread, { timeout: 9000 }).toBe(false);
    // Not every program moves in one step: the engine looks once more, too early here, at all folders.
    await bed.otherProgram(async program => {
      await program.append('Trash', letter('Seen by then'));
      await program.mailboxOpen('Projects');
      await program.messageCopy('1', 'INBOX');
      await expect.poll(() => stored().length, { timeout: 9000 }).toBe(3);
      await program.messageDelete('1');
    });
    const wanderers = () => stored().filter(({ subject }) => subject === 'Wanderer');
    const copy = wanderers().find(message => message.id !== id)!;
    const messageIds = [id, copy.id].slice(0, count);
    engine.queue(task, { messageIds, unread: true, folder: folder('archive') });
    await engine.perform('ChangeStarredTask', { messageIds: [copy.id], starred: true });
    expect(await bed.onServer(end)).toEqual([{ subject: 'Wanderer', flags }]);
    expect(wanderers()).toMatchObject([{ id, starred: true, folder: { path: end } }]);
  });

  it('finds folders that another program has renamed', async () => {
    bed.server.deliver(ann, letter('Filed'), 'Projects');
    bed.server.deliver(ann, letter('To be filed'));
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(2);
    const projects = bed.stored<FolderJSON>('Folder').find(({ path }) => path === 'Projects');
    const rename = (from: string, to: string) =>
      bed.otherProgram(program => program.mailboxRename(from, to));
    await rename('Projects', 'Plans');
    const filed = { messageIds: [messageNamed('Filed').id] };
    await engine.perform('ChangeStarredTask', { ...filed, starred: true });
    await rename('Plans', 'Ideas');
    const toBeFiled = { messageIds: [messageNamed('To be filed').id] };
    await engine.perform('ChangeFolderTask', { ...toBeFiled, folder: projects });
    expect(await bed.onServer('Ideas')).toEqual([
      { subject: 'Filed', flags: ['\\Flagged'] },
      { subject: 'To be filed', flags: [] },
    ]);
  });

  it('leaves alone a folder that has taken the name of the one where the message lies', async () => {
    bed.server.deliver(ann, letter('Filed'), 'Projects');
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(1);
    const messageIds = [messageNamed('Filed').id];
    await bed.otherProgram(async program => {
      await program.mailboxRename('Projects', 'Plans');
      await program.mailboxCreate('Projects');
      await program.append('Projects', letter('Of another folder'));
    });
    await engine.perform('ChangeStarredTask', { messageIds, starred: true });
    expect(await bed.onServer('Projects')).toEqual([{ subject: 'Of another folder', flags: [] }]);
    expect(await bed.onServer('Plans')).toEqual([{ subject: 'Filed', flags: ['\\Flagged'] }]);
  });

  it('has nothing left to do for a message that another program has deleted', async () => {
    bed.server.deliver(ann, letter('Gone'));
    const engine = await bed.start();
    const { id } = await engine.waitForObject<ThreadJSON>('Thread');
    await bed.otherProgram(async program => {
      await program.mailboxOpen('INBOX');
      await program.messageDelete('1');
    });
    const task = await engine.perform('ChangeStarredTask', { threadIds: [id], starred: true });
    expect(task.error).toBeUndefined();
  });

  it('undoes exactly what was done', async () => {
    const root = 'References: <root@example.org>';
    const from = 'From: ann@example.org';
    bed.server.deliver(ann, letter('Received', { headers: [root] }));
    bed.server.deliver(ann, letter('Filed', { headers: [root] }), 'Projects', {
      flags: ['\\Flagged', '\\Seen'],
    });
    bed.server.deliver(ann, letter('Sent', { headers: [root, from] }), 'Sent');
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(3);
    const before = stored();
    const threadIds = [before[0]!.threadId];
    const [inbox, spam] = [folder('inbox'), folder('spam')];

    const move = { threadIds, folder: spam, previousFolder: inbox };
    const moved = await engine.perform('ChangeFolderTask', move);
    expect(await bed.onServer('Junk')).toHaveLength(2);
    const unstarred = await engine.perform('ChangeStarredTask', { threadIds, starred: false });
    // By a rule, since then.
    const messageIds = [messageNamed('Received').id];
    await engine.perform('ChangeFolderTask', { messageIds, folder: folder('archive') });
    const undo = ({ id, __cls }: TaskJSON, opposite: object) =>
      engine.perform(__cls, { threadIds, ...opposite, isUndo: true, undoneTaskId: id });
    await undo(unstarred, { starred: true });
    const back = { folder: inbox, previousFolder: spam };
    await undo(moved, back);
    const places = (messages: readonly MessageJSON[]) =>
      Object.fromEntries(messages.map(item => [item.id, [item.folder.path, item.starred]]));
    expect(places(stored())).toEqual(places(before));
    // Undone already: by its own words it would take all of the conversation along.
    await undo(moved, back);
    expect(places(stored())).toEqual(places(before));
    expect(await bed.onServer('INBOX')).toHaveLength(1);
    expect(await bed.onServer('Projects')).toMatchObject([{ flags: ['\\Flagged', '\\Seen'] }]);
  });

  it('takes back nothing that another program has filed since', async () => {
    const subjects = ['Left alone', 'Filed', 'Filed a moment ago'];
    for (const subject of subjects) bed.server.deliver(ann, letter(subject));
    await bed.otherProgram(program => program.mailboxCreate('Projects'));
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(3);
    const messageIds = stored().map(({ id }) => id);
    const move = { messageIds, folder: folder('archive'), previousFolder: folder('inbox') };
    const { id: undoneTaskId } = await engine.perform('ChangeFolderTask', move);
    const file = (subject: string) =>
      bed.otherProgram(async program => {
        await program.mailboxOpen('Archive');
        const uids = (await program.search({ subject }, { uid: true })) || [];
        await program.messageMove(uids.slice(0, 1), 'Projects', { uid: true });
      });
    await file('Filed');
    // Follows it there.
    const filed = { messageIds: [messageNamed('Filed').id] };
    await engine.perform('ChangeStarredTask', { ...filed, starred: true });
    await file('Filed a moment ago');
    const back = { messageIds, folder: folder('inbox'), previousFolder: folder('archive') };
    await engine.perform('ChangeFolderTask', { ...back, isUndo: true, undoneTaskId });
    expect(await bed.onServer('INBOX')).toMatchObject([{ subject: 'Left alone' }]);
    expect(await bed.onServer('Projects')).toHaveLength(2);
    expect(subjects.map(name => messageNamed(name).folder.path)).toEqual([
      ...['INBOX', 'Projects', 'Projects'],
    ]);
  });

  it('moves spam and deleted mail apart from the rest of its conversation', async () => {
    const root = 'References: <root@example.org>';
    for (const path of ['INBOX', 'Junk', 'Trash']) {
      bed.server.deliver(ann, letter(`In ${path}`, { headers: [root] }), path);
    }
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(3);
    const threadIds = [stored()[0]!.threadId];
    const move = (from: FolderRole, to: FolderRole) =>
      engine.perform('ChangeFolderTask', {
        ...{ threadIds, folder: folder(to), previousFolder: folder(from) },
      });
    const subjects = async (path: string) =>
      (await bed.onServer(path)).map(({ subject }) => subject);

    await move('inbox', 'archive');
    expect(await subjects('Archive')).toEqual(['In INBOX']);
    await move('spam', 'trash');
    expect((await subjects('Trash')).sort()).toEqual(['In Junk', 'In Trash']);
    expect(await subjects('Archive')).toEqual(['In INBOX']);
  });

  it('takes what was filed out of its folder only where the person sees it there', async () => {
    const root = 'References: <root@example.org>';
    const places = ['INBOX', 'Receipts', 'Plans'];
    for (const path of places) bed.server.deliver(ann, letter(path, { headers: [root] }), path);
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(3);
    const threadIds = [stored()[0]!.threadId];
    const own = (path: string) =>
      bed.stored<FolderJSON>('Folder').find(other => other.path === path);
    const whereTheyLie = async (to: FolderRole, previousFolder?: FolderJSON) => {
      await engine.perform('ChangeFolderTask', { threadIds, folder: folder(to), previousFolder });
      return places.map(name => messageNamed(name).folder.path);
    };

    expect(await whereTheyLie('trash', folder('inbox'))).toEqual(['Trash', 'Receipts', 'Plans']);
    // Another program was quicker: nothing is left there.
    expect(await whereTheyLie('archive', folder('inbox'))).toEqual(['Trash', 'Receipts', 'Plans']);
    expect(await whereTheyLie('archive', own('Plans'))).toEqual(['Trash', 'Receipts', 'Archive']);
    await engine.perform('ChangeFolderTask', { threadIds, folder: own('Plans') });
    // Found by a search: it lies in no other place.
    const found = { threadIds, previousFolder: own('Receipts'), isPreviousGuessed: true };
    await engine.perform('ChangeFolderTask', { ...found, folder: folder('archive') });
    expect(places.map(name => messageNamed(name).folder.path)).toEqual([
      'Trash',
      'Archive',
      'Archive',
    ]);
    await engine.perform('ChangeFolderTask', {
      ...{ messageIds: [messageNamed('Receipts').id], folder: own('Receipts') },
    });
    const snoozed = await whereTheyLie('snoozed', folder('archive'));
    expect(snoozed).toEqual(['Trash', 'Receipts', 'Quenby/Snoozed']);
    expect(await whereTheyLie('inbox', folder('snoozed'))).toEqual(['Trash', 'Receipts', 'INBOX']);
    expect(await whereTheyLie('spam', folder('inbox'))).toEqual(['Trash', 'Junk', 'Junk']);
  });

  it('puts away only what lies in the folder that the person looks at', async () => {
    const root = 'References: <root@example.org>';
    const places = ['INBOX', 'Archive', 'Sent'];
    for (const path of places) bed.server.deliver(ann, letter(path, { headers: [root] }), path);
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(3);
    const threadIds = [stored()[0]!.threadId];
    const move = async (from: FolderRole, to: FolderRole, more = {}) => {
      const previousFolder = folder(from);
      const change = { threadIds, folder: folder(to), previousFolder, ...more };
      const { id: undoneTaskId } = await engine.perform('ChangeFolderTask', change);
      const moved = places.map(name => messageNamed(name).folder.path);
      if (to === 'snoozed') return moved;
      await engine.perform('ChangeFolderTask', {
        ...{ threadIds, folder: previousFolder, previousFolder: folder(to) },
        ...{ isUndo: true, undoneTaskId },
      });
      expect(places.map(name => messageNamed(name).folder.path)).toEqual(places);
      return moved;
    };
    expect(await move('inbox', 'trash')).toEqual(['Trash', 'Archive', 'Sent']);
    expect(await move('archive', 'trash')).toEqual(['INBOX', 'Trash', 'Sent']);
    expect(await move('sent', 'archive')).toEqual(['INBOX', 'Archive', 'Archive']);
    // As a search finds it: in no folder that would say what is meant.
    const found = { isPreviousGuessed: true };
    expect(await move('inbox', 'trash', found)).toEqual(['Trash', 'Trash', 'Sent']);
    expect(await move('inbox', 'spam')).toEqual(['Junk', 'Junk', 'Sent']);

    expect(await move('inbox', 'snoozed')).toEqual(['Quenby/Snoozed', 'Archive', 'Sent']);
    await engine.perform('ChangeFolderTask', {
      ...{ threadIds, folder: folder('inbox'), previousFolder: folder('snoozed') },
      onlyFromPrevious: true,
    });
    expect(places.map(name => messageNamed(name).folder.path)).toEqual(places);
  });

  it('marks what stays in sight of a conversation, no draft, spam or deleted mail beside it', async () => {
    const root = 'References: <root@example.org>';
    for (const path of ['INBOX', 'Drafts', 'Trash', 'Junk']) {
      const newest = letter(`In ${path}`, { headers: [root] });
      bed.server.deliver(ann, newest, path, { flags: ['\\Seen'] });
    }
    const engine = await bed.start();
    await expect.poll(() => stored().length, { timeout: 9000 }).toBe(4);
    const threadIds = [stored()[0]!.threadId];
    await engine.perform('ChangeStarredTask', { threadIds, starred: true });
    await engine.perform('ChangeUnreadTask', { threadIds, unread: true });
    expect(bed.stored('Thread')).toMatchObject([{ starred: true, unread: true }]);
    expect(await bed.onServer('INBOX')).toMatchObject([{ flags: ['\\Flagged'] }]);
  });

  it('ends a task that it does not know', async () => {
    const engine = await bed.start();
    const task = await finished(engine, queue(engine, 'PaintMailTask', {}));
    expect(task).toMatchObject({ __cls: 'PaintMailTask', error: { key: 'not-supported' } });
  });
});
