import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { describe, expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, ThreadJSON } from '../model-json';

const ann = 'ann@example.org';
const patience = { timeout: 9000 };

describe.each([
  ['/', ''],
  ['.', 'INBOX.'],
] as const)('where %j parts the levels and paths begin with %j', (separator, prefix) => {
  const bed = new EngineBed({ imap: { separator, prefix } });
  const path = (...levels: string[]) => prefix + levels.join(separator);
  const inDatabase = () => bed.stored<FolderJSON>('Folder').map(folder => folder.path);
  const onServer = () =>
    bed.otherProgram(async program => (await program.list()).map(folder => folder.path));
  const isAnywhere = async (name: string) =>
    [...inDatabase(), ...(await onServer())].some(folder => folder.includes(name));

  it('makes, renames and deletes folders with all that is below', async () => {
    const engine = await bed.start();
    await engine.waitForObject('Folder');
    const perform = (wanted: string, existingPath?: string) =>
      engine.perform('SyncbackCategoryTask', { path: wanted, existingPath });

    // The client does not know the separator, and leaves out what all paths begin with.
    const made = await perform('Trips');
    expect(made).toMatchObject({ created: { path: path('Trips'), __cls: 'Folder' } });
    await perform(`${path('Trips')}/S&APw-den &- mehr`);
    expect(await perform('Trips/S&APw-den &- mehr')).toMatchObject({
      created: { path: path('Trips', 'S&APw-den &- mehr') },
    });
    expect(await onServer()).toContain(path('Trips', 'Süden & mehr'));

    bed.server.deliver(ann, letter('Sea'), path('Trips', 'Süden & mehr'));
    engine.send({ type: 'wake-workers' });
    const { id } = await engine.waitForObject<ThreadJSON>('Thread');
    const former = bed.stored<FolderJSON>('Folder').find(folder => folder.path === path('Trips'));
    const renamed = await perform('Journeys', path('Trips'));
    expect(renamed).toMatchObject({ created: { path: path('Journeys') } });
    expect(await engine.waitForObject('Folder', ({ was }) => was === former!.id)).toMatchObject({
      path: path('Journeys'),
    });
    const folderOfThread = () => bed.stored<ThreadJSON>('Thread')[0]?.folders[0]?.path;
    await expect.poll(folderOfThread, patience).toBe(path('Journeys', 'S&APw-den &- mehr'));
    expect(bed.stored('Thread')).toMatchObject([{ id }]);
    expect(await isAnywhere('Trips')).toBe(false);

    const deleted = await engine.perform('DestroyCategoryTask', { path: path('Journeys') });
    expect(deleted.error).toBeUndefined();
    expect(await isAnywhere('Journeys')).toBe(false);
    const inTrash = () => bed.stored<ThreadJSON>('Thread')[0]?.folders[0]?.role;
    await expect.poll(inTrash, patience).toBe('trash');
    const again = await engine.perform('DestroyCategoryTask', { path: path('Journeys') });
    expect(again.error).toBeUndefined();
  }, 40_000);

  it('makes the folder for snoozed mail when the first conversation is put off', async () => {
    bed.server.deliver(ann, letter('Later'));
    const engine = await bed.start();
    const { id } = await engine.waitForObject<ThreadJSON>('Thread');
    const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'snoozed');
    expect(folder).toMatchObject({ path: path('Quenby', 'Snoozed') });
    expect(await onServer()).not.toContain(folder!.path);
    await engine.perform('ChangeFolderTask', { threadIds: [id], folder });
    expect(await bed.onServer(folder!.path)).toMatchObject([{ subject: 'Later' }]);
    expect(bed.stored('Thread')).toMatchObject([{ id, folders: [{ role: 'snoozed' }] }]);
  });
});

describe('in a mailbox', () => {
  const bed = new EngineBed();
  const folders = () => bed.stored<FolderJSON>('Folder');
  const subjects = () => bed.stored<MessageJSON>('Message').map(({ subject }) => subject);

  it('never deletes the inbox, nor what is below it', async () => {
    bed.server.deliver(ann, letter('Precious'), 'INBOX/Projects');
    const engine = await bed.start();
    await engine.waitForObject('Folder');
    const { error } = await engine.perform('DestroyCategoryTask', { path: 'INBOX' });
    expect(error).toMatchObject({ key: 'refused' });
    expect(await bed.onServer('INBOX/Projects')).toHaveLength(1);
  });

  it('leaves hidden in other programs what the person has hidden below a renamed folder', async () => {
    for (const path of ['Trips/Sea', 'Trips/Hills']) bed.server.deliver(ann, letter(path), path);
    await bed.otherProgram(async program => {
      for (const path of ['Trips', 'Trips/Sea']) await program.mailboxSubscribe(path);
      await program.mailboxUnsubscribe('Trips/Hills');
    });
    const engine = await bed.start();
    await expect.poll(subjects, patience).toHaveLength(2);
    // Nobody has told the engine of this one.
    await bed.otherProgram(async program => {
      await program.mailboxCreate('Trips/Cities');
      await program.mailboxSubscribe('Trips/Cities');
    });
    await engine.perform('SyncbackCategoryTask', { path: 'Journeys', existingPath: 'Trips' });
    const listed = await bed.otherProgram(program => program.list());
    const shown = listed.filter(({ subscribed }) => subscribed).map(({ path }) => path);
    expect(shown.filter(path => path.startsWith('Journeys')).sort()).toEqual([
      'Journeys',
      'Journeys/Cities',
      'Journeys/Sea',
    ]);
  });

  it('wakes only what still waits in the folder for snoozed mail', async () => {
    for (const name of ['Waits', 'Filed', 'Deleted']) bed.server.deliver(ann, letter(name));
    const engine = await bed.start();
    await expect.poll(() => subjects().length, patience).toBe(3);
    const threads = bed.stored<ThreadJSON>('Thread');
    const threadIds = threads.map(({ id }) => id);
    const [inbox, snoozed] = ['inbox', 'snoozed'].map(role =>
      folders().find(folder => folder.role === role),
    );
    await engine.perform('ChangeFolderTask', { threadIds, folder: snoozed });
    // Nobody has told the engine yet.
    await bed.otherProgram(async program => {
      await program.mailboxOpen(snoozed!.path);
      await program.messageMove({ subject: 'Filed' }, 'Archive');
      await program.messageMove({ subject: 'Deleted' }, 'Trash');
    });
    const move = { folder: inbox, previousFolder: snoozed, onlyFromPrevious: true };
    const task = await engine.perform('ChangeFolderTask', { ...move, threadIds });
    const waiting = threads.find(({ subject }) => subject === 'Waits')!;
    expect(task).toMatchObject({ threadIds: [waiting.id] });
    const places = ['INBOX', 'Archive', 'Trash'].map(path => bed.onServer(path));
    expect(await Promise.all(places)).toMatchObject(
      ['Waits', 'Filed', 'Deleted'].map(subject => [{ subject }]),
    );
    const shown = () =>
      bed.stored<ThreadJSON>('Thread').map(thread => [thread.subject, thread.folders[0]?.role]);
    await expect
      .poll(() => Object.fromEntries(shown()), patience)
      .toEqual({ Waits: 'inbox', Filed: 'archive', Deleted: 'trash' });
  });

  it('brings the mail of a deleted folder to the trash, also what nobody has seen yet', async () => {
    bed.server.deliver(ann, letter('Seen'), 'Fresh');
    bed.server.deliver(ann, letter('Below'), 'Fresh/Below');
    bed.server.deliver(ann, letter('Marked elsewhere'), 'Fresh', { flags: ['\\Deleted'] });
    const engine = await bed.start();
    await expect.poll(subjects, patience).toHaveLength(2);
    const ids = () => bed.stored<MessageJSON>('Message').map(({ id }) => id);
    const before = ids();
    let isNew = true;
    bed.server.imap.network.beforeCommand = text => {
      // After the look that has found the folder empty.
      if (!isNew || !/ DELETE "?Fresh\/Below/.test(text)) return;
      isNew = false;
      bed.server.deliver(ann, letter('New'), 'Fresh');
    };
    expect((await engine.perform('DestroyCategoryTask', { path: 'Fresh' })).error).toBeUndefined();
    const left = (await bed.onServer('Trash')).map(({ subject }) => subject);
    expect(left.sort()).toEqual(['Below', 'Marked elsewhere', 'New', 'Seen']);
    await expect.poll(subjects, patience).toHaveLength(3);
    expect(ids()).toEqual(expect.arrayContaining(before));
    expect(folders().filter(({ path }) => path.startsWith('Fresh'))).toEqual([]);
  });

  it('deletes a folder once when the connection breaks in the answer', async () => {
    bed.server.deliver(ann, letter('Kept'), 'Fresh');
    const engine = await bed.start();
    await expect.poll(subjects, patience).toHaveLength(1);
    const { network } = bed.server.imap;
    network.beforeCommand = text => {
      if (!/ DELETE "?Fresh/.test(text)) return;
      network.beforeCommand = undefined;
      network.cutAfter(1);
    };
    expect((await engine.perform('DestroyCategoryTask', { path: 'Fresh' })).error).toBeUndefined();
    expect(await bed.onServer('Trash')).toHaveLength(1);
    expect(folders().filter(({ path }) => path === 'Fresh')).toEqual([]);
  });

  it('deletes a folder in the trash with what the person has seen there, and with nothing else', async () => {
    bed.server.deliver(ann, letter('Old'), 'Trash/Old');
    const engine = await bed.start();
    await expect.poll(subjects, patience).toEqual(['Old']);
    bed.server.deliver(ann, letter('New'), 'Trash/Old');
    const destroy = () => engine.perform('DestroyCategoryTask', { path: 'Trash/Old' });
    expect((await destroy()).error).toMatchObject({ key: 'new-mail' });
    expect(await bed.onServer('Trash/Old')).toHaveLength(2);
    await expect.poll(subjects, patience).toHaveLength(2);
    expect((await destroy()).error).toBeUndefined();
    expect(folders().filter(({ path }) => path === 'Trash/Old')).toEqual([]);
  });

  it('lets the person choose the folder for a role, also across a rebuilt database', async () => {
    bed.server.deliver(ann, letter('Kept'), 'Cellar');
    const engine = await bed.start();
    await engine.waitForObject<ThreadJSON>('Thread');
    await engine.perform('ChangeRoleMappingTask', { path: 'Cellar', role: 'archive' });
    const roles = () => Object.fromEntries(folders().map(({ path, role }) => [path, role]));
    expect(roles()).toMatchObject({ Cellar: 'archive', Archive: '' });
    const { error } = await engine.perform('ChangeRoleMappingTask', {
      path: 'INBOX',
      role: 'sent',
    });
    expect(error).toMatchObject({ key: 'refused' });
    expect(roles()).toMatchObject({ INBOX: 'inbox' });
    expect(bed.stored('Thread')).toMatchObject([{ folders: [{ role: 'archive' }] }]);
    await engine.kill();
    await (
      await bed.start(undefined, 'reset')
    ).ended;
    await (await bed.start()).waitForObject('Thread');
    expect(roles()).toMatchObject({ Cellar: 'archive', Archive: '' });
  });

  /** With a conversation in the inbox that is to go to the folder "Projects", where another one lies. */
  const startWithPlan = async () => {
    bed.server.deliver(ann, letter('Old'), 'Projects');
    bed.server.deliver(ann, letter('Plan'));
    const engine = await bed.start();
    await expect.poll(() => subjects().length, patience).toBe(2);
    const messages = bed.stored<MessageJSON>('Message');
    const { threadId } = messages.find(({ subject }) => subject === 'Plan')!;
    const folder = folders().find(({ path }) => path === 'Projects')!;
    return { engine, threadId, folder };
  };

  it('moves mail into a folder that has got another name while the engine was offline', async () => {
    const { engine, threadId, folder } = await startWithPlan();
    const { network } = bed.server.imap;
    network.offline = true;
    network.cut();
    engine.queue('SyncbackCategoryTask', { path: 'Work', existingPath: 'Projects' });
    const id = engine.queue('ChangeFolderTask', { threadIds: [threadId], folder });
    await new Promise(resolve => setTimeout(resolve, 300));
    network.offline = false;
    engine.send({ type: 'wake-workers' });
    expect((await engine.endOf(id)).error).toBeUndefined();
    expect(await bed.onServer('Work')).toHaveLength(2);
  });

  it('moves mail into a folder that another program has renamed, also after a restart', async () => {
    const { engine: first, threadId, folder } = await startWithPlan();
    await bed.otherProgram(program => program.mailboxRename('Projects', 'Work'));
    first.send({ type: 'wake-workers' });
    await first.waitForObject('Folder', ({ was }) => was === folder.id);
    const { network } = bed.server.imap;
    network.offline = true;
    network.cut();
    // As when the client has not heard of the new name yet.
    const id = first.queue('ChangeFolderTask', { threadIds: [threadId], folder });
    await first.waitForObject('Task', task => task.id === id);
    await first.kill('SIGKILL');
    network.offline = false;
    const second = await bed.start();
    expect((await second.endOf(id)).error).toBeUndefined();
    expect(await bed.onServer('Work')).toHaveLength(2);
  });

  it('moves mail into its folder after the provider has moved the mailbox to another server', async () => {
    const { engine, threadId, folder } = await startWithPlan();
    const { network } = bed.server.imap;
    network.offline = true;
    network.cut();
    const id = engine.queue('ChangeFolderTask', { threadIds: [threadId], folder });
    await engine.waitForObject('Task', task => task.id === id);
    for (const name of ['INBOX', 'Projects']) bed.server.mailbox(ann).renumber(name);
    await bed.server.restart({ prefix: 'INBOX.', separator: '.' });
    network.offline = false;
    engine.send({ type: 'wake-workers' });
    expect((await engine.endOf(id)).error).toBeUndefined();
    expect(await bed.onServer('INBOX.Projects')).toHaveLength(2);
    const paths = () => bed.stored<MessageJSON>('Message').map(message => message.folder.path);
    await expect.poll(paths, patience).toEqual(['INBOX.Projects', 'INBOX.Projects']);
    await engine.waitForObject('Folder', ({ was }) => was === folder.id);
  });

  it('moves no other message when the mailbox was moved and the numbers of a folder are the same', async () => {
    for (const name of ['First', 'Second']) bed.server.deliver(ann, letter(name), 'Projects');
    const engine = await bed.start();
    await expect.poll(() => subjects().length, patience).toBe(2);
    const { id: messageId } = bed
      .stored<MessageJSON>('Message')
      .find(({ subject }) => subject === 'First')!;
    bed.server.mailbox(ann).swapNumbers('Projects');
    await bed.server.restart({ prefix: 'INBOX.', separator: '.' });
    engine.send({ type: 'wake-workers' });
    await engine.waitForObject('Folder', ({ path }) => path === 'INBOX.Projects');
    const folder = folders().find(({ role }) => role === 'trash');
    const { error } = await engine.perform('ChangeFolderTask', { messageIds: [messageId], folder });
    expect(error).toBeUndefined();
    expect(await bed.onServer('INBOX.Projects')).toMatchObject([{ subject: 'Second' }]);
  });

  it('empties a folder of what the person saw in it, and of nothing else', async () => {
    for (const name of ['Old 1', 'Old 2']) bed.server.deliver(ann, letter(name), 'Trash');
    bed.server.deliver(ann, letter('Just thrown away'));
    const engine = await bed.start();
    await expect.poll(() => subjects().length, patience).toBe(3);
    const { threadId } = bed
      .stored<MessageJSON>('Message')
      .find(({ subject }) => subject === 'Just thrown away')!;
    const folder = folders().find(({ role }) => role === 'trash');
    engine.queue('ChangeFolderTask', { threadIds: [threadId], folder });
    const id = engine.queue('ExpungeAllInFolderTask', { folder });
    bed.server.deliver(ann, letter('Arrives meanwhile'), 'Trash');
    expect((await engine.endOf(id)).error).toBeUndefined();
    expect(await bed.onServer('Trash')).toMatchObject([{ subject: 'Arrives meanwhile' }]);
    await expect.poll(subjects, patience).toEqual(['Arrives meanwhile']);
  });

  it('empties a folder that it has never read of what lay there at that moment', async () => {
    await bed.otherProgram(program =>
      program.append('Trash', letter('Old'), [], new Date(Date.now() - 3_600_000)),
    );
    const first = await bed.start();
    await first.waitForObject('Folder');
    await first.kill('SIGKILL');
    // As if it had been killed before it came there.
    const database = new Sqlite(join(bed.configDir, 'larchfield.db'));
    database.exec('DELETE FROM EngineFolder');
    database.close();
    const { network } = bed.server.imap;
    network.offline = true;
    const engine = await bed.start();
    const id = engine.queue('ExpungeAllInFolderTask', { folder: { path: 'Trash' } });
    await engine.waitForObject('Task');
    bed.server.deliver(ann, letter('Arrives meanwhile'), 'Trash');
    network.offline = false;
    engine.send({ type: 'wake-workers' });
    expect((await engine.endOf(id)).error).toBeUndefined();
    expect(await bed.onServer('Trash')).toMatchObject([{ subject: 'Arrives meanwhile' }]);
  });
});
