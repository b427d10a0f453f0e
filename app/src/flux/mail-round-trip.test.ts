/*
 * Runs a page in this process against a real mail server and the real engine, and checks that mail
 * and changes travel both ways. The setup opens the page with one account and subscribes to its
 * conversations; the tests then read the latest result from a shared variable. They build on each
 * other and must run in order: the first leaves Lunch and Dinner in the inbox, the second archives
 * one and restores it, the third locks the account out and lets it in again, and the last searches
 * everything written so far for secrets.
 */
import { readFile, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { inspect } from 'node:util';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { engineAccount, engineProgram, removeEngineProgram } from '../../../testing/engine';
import { letter } from '../../../testing/engine-bed';
import { startMailServer, type MailServer } from '../../../testing/mail-server';
import { logIn } from '../../../testing/mail-server/log-in';
import { PageInProcess, removePagePrograms } from '../../../testing/page-in-process';
import { DatabaseObjectRegistry } from '../registries/database-object-registry';
import { Thread } from './models/thread';
import { ChangeFolderTask } from './tasks/change-folder-task';
import { ChangeStarredTask } from './tasks/change-starred-task';

/**
 * Distinctive enough to be searched for in files and logs by the last test.
 */
const TOKEN = 'token-of-the-hosted-service';

let server: MailServer;
let page: PageInProcess;
let bridge: InstanceType<typeof import('./drovan-bridge').DrovanBridge>;
let threads: Thread[] = [];

/** The main window with an account on a real server and the real engine, following its mail. */
beforeAll(async () => {
  // Silences the log but keeps its calls, which the last test reads; restoring the mock earlier
  // would lose them.
  vi.spyOn(console, 'log').mockReturnValue();
  server = await startMailServer();
  // Delivered before the engine starts, so the first test also covers mail that was already
  // waiting.
  server.deliver('ann@example.org', letter('Lunch'));
  const { settings, ...account } = engineAccount(server);
  // Takes the passwords out of the settings: the page gets them only as secrets, and the config it
  // starts from holds none.
  const { imap_password, smtp_password, todo_sync, ...others } = settings;
  page = await PageInProcess.open({
    settings: {
      accounts: [{ ...account, settings: others }],
      accountsVersion: 1,
      identity: { id: 'ann' },
    },
    secrets: {
      'ann@example.org-imap': imap_password,
      'ann@example.org-smtp': smtp_password,
      'Quenby Account': TOKEN,
    },
    engineFolder: dirname(await engineProgram()),
  });
  for (const task of [ChangeStarredTask, ChangeFolderTask]) {
    DatabaseObjectRegistry.register(task.name, () => task);
  }
  // Loaded only now, so that whatever these modules do on loading happens with the page already
  // open.
  const { DrovanBridge } = await import('./drovan-bridge');
  const { DatabaseStore } = await import('./stores/database-store');
  const { fromQuery } = await import('../global/quenby-observables');
  bridge = new DrovanBridge();
  Object.assign(AppEnv, { drovanBridge: bridge });
  // Each new result replaces the whole array, so tests must read the variable again inside every
  // wait and not keep an old copy.
  fromQuery(DatabaseStore.findAll(Thread)).subscribe(all => (threads = all));
});
afterAll(async () => {
  // The page goes first, then the server it talks to, and last the programs on disk that it was
  // using.
  await page.close();
  await server.stop();
  await Promise.all([removePagePrograms(), removeEngineProgram()]);
  vi.restoreAllMocks();
});

/**
 * Sorted, so that expectations don't depend on the order in which the query returns conversations.
 */
const subjects = () => threads.map(({ subject }) => subject).sort();
const soon = { timeout: 15_000 };

it('brings mail into the lists, and what the person does back to the server', async () => {
  await vi.waitFor(() => expect(subjects()).toEqual(['Lunch']), soon);
  // Arrives after the first sync has been seen, so it has to be noticed by an engine that is
  // already running.
  server.deliver('ann@example.org', letter('Dinner'));
  await vi.waitFor(() => expect(subjects()).toEqual(['Dinner', 'Lunch']), soon);

  const { Actions } = await import('./actions');
  const { TaskQueue } = await import('./stores/task-queue');
  const { tasksForInvertingStarred } = await import('./tasks/task-factory');
  const lunch = threads.filter(({ subject }) => subject === 'Lunch');
  const [task] = tasksForInvertingStarred({ threads: lunch });
  Actions.queueTask(task!);
  // The change is awaited in two stages: first locally, where the list shows the star, then
  // remotely, where the server has the flag.
  await TaskQueue.waitForPerformLocal(task!);
  await vi.waitFor(() => expect(threads.filter(({ starred }) => starred)).toHaveLength(1));
  expect(await TaskQueue.waitForPerformRemote(task!)).toMatchObject({ status: 'complete' });
  expect(await onServer('INBOX', '\\Flagged')).toEqual(['Lunch']);
});

it('archives a conversation, and brings it back when the person wants that', async () => {
  const { Actions } = await import('./actions');
  const { CategoryStore } = await import('./stores/category-store');
  const { DatabaseStore } = await import('./stores/database-store');
  const { UndoRedoStore } = await import('./stores/undo-redo-store');
  const { fromQuery } = await import('../global/quenby-observables');
  const { tasksForArchiving } = await import('./tasks/task-factory');
  const accountId = threads[0]!.accountId;
  // The folder list comes from the server; the archiving tasks and the inbox query below need
  // these categories to be known.
  await vi.waitFor(() => expect(CategoryStore.getArchiveCategory(accountId)).toBeTruthy(), soon);

  let inbox: string[] = [];
  const { categories } = Thread.attributes;
  const inInbox = categories.contains(CategoryStore.getInboxCategory(accountId)!);
  fromQuery(DatabaseStore.findAll(Thread, [inInbox])).subscribe(
    found => (inbox = found.map(({ subject }) => subject).sort()),
  );
  await vi.waitFor(() => expect(inbox).toEqual(['Dinner', 'Lunch']), soon);

  const lunch = threads.filter(({ subject }) => subject === 'Lunch');
  Actions.queueTasks(tasksForArchiving({ threads: lunch }));
  // Checked without waiting: the conversation has to leave the list as soon as the tasks are
  // queued, not when the server has moved it.
  expect(inbox).toEqual(['Dinner']);
  expect(UndoRedoStore.getMostRecent()).toMatchObject({ description: 'Moved to Archive' });
  await vi.waitFor(async () => expect(await onServer('Archive')).toEqual(['Lunch']), soon);

  UndoRedoStore.undo();
  await vi.waitFor(() => expect(inbox).toEqual(['Dinner', 'Lunch']), soon);
  await vi.waitFor(async () => expect(await onServer('Archive')).toEqual([]), soon);
  // Sorted because a message that was moved back may stand at another position in the folder than
  // before.
  expect((await onServer('INBOX')).sort()).toEqual(['Dinner', 'Lunch']);
});

it('rests after a login that the server refuses, and goes on when it is let in again', async () => {
  const { AccountStore } = await import('./stores/account-store');
  const { password } = server.accounts[0];
  await server.changePassword('ann@example.org', 'another');
  // An open session would outlive the change of password; cutting the connection forces a new
  // login with the old one.
  server.imap.network.cut();
  const state = () => AccountStore.accounts()[0]!.syncState;
  await vi.waitFor(() => expect(state()).toBe('invalid'), { timeout: 60_000, interval: 200 });
  expect(bridge.clients().size).toBe(0);

  const states: string[] = [];
  const stop = AccountStore.listen(() => states.push(state()));
  /** As if the program had been left alone for as long as the server is. */
  const rest = async () => {
    const { syncError } = AccountStore.accounts()[0]!;
    // Ends the rest at once by setting both times to zero. The other fields stay, so the count of
    // refusals goes on from where it was.
    const over = { ...syncError!.rest!, until: 0, untilAskedFor: 0 };
    const { Actions } = await import('./actions');
    Actions.updateAccount(AccountStore.accounts()[0]!.id, { syncError: { rest: over } });
    await vi.waitFor(() => expect(bridge.clients().size).toBe(1), soon);
  };
  // The password is still wrong here: a client starts, is refused and goes away again, which makes
  // two refusals with the one before.
  await rest();
  await vi.waitFor(() => expect(bridge.clients().size).toBe(0), soon);
  expect(AccountStore.accounts()[0]!.syncError).toMatchObject({ rest: { refusals: 2 } });
  // The state must not flicker to another value during the retry. An empty list would fail too, so
  // at least one notification has to have come.
  expect(new Set(states)).toEqual(new Set(['invalid']));
  stop();

  // The page has kept the old secret all along, so restoring it on the server is enough for the
  // next login.
  await server.changePassword('ann@example.org', password);
  await rest();
  await vi.waitFor(() => expect(state()).toBe('ok'), soon);
  server.deliver('ann@example.org', letter('Supper'));
  await vi.waitFor(() => expect(subjects()).toContain('Supper'), soon);
}, 120_000);

it('has written no password and no token down by then', async () => {
  const { imap_password } = engineAccount(server).settings;
  const names = await readdir(page.folder, { recursive: true });
  // Makes sure that the searched folder is the one in use; in an empty folder the search for
  // secrets would prove nothing.
  expect(names).toEqual(expect.arrayContaining(['config.json', 'larchfield.db']));
  // The recursive listing also names folders, which can't be read as files and count as empty.
  // Files are read as buffers, whose includes finds a string just as a string's does.
  const texts = await Promise.all(
    names.map(name => readFile(join(page.folder, name)).catch(() => '')),
  );
  // The depth keeps nested objects from being shortened, which could hide a secret inside them.
  const logged = inspect([vi.mocked(console.log).mock.calls, page.reported], { depth: 9 });
  expect(logged).toContain('Sending to drovan');
  for (const text of [...texts, logged]) {
    for (const secret of [imap_password, TOKEN]) expect(text.includes(secret)).toBe(false);
  }
});

/** The subjects in a folder, perhaps only of the messages with a flag. */
async function onServer(folder: string, flag?: string): Promise<string[]> {
  // A login of its own, so the answer comes from the server and not from the page's database.
  const other = await logIn(server);
  await other.mailboxOpen(folder);
  const messages = await other.fetchAll('1:*', { envelope: true, flags: true });
  await other.logout();
  // Without a flag all messages pass; with one, a message that has no set of flags is left out.
  return messages
    .filter(({ flags }) => !flag || flags?.has(flag))
    .map(({ envelope }) => envelope!.subject!);
}
