/*
 * Runs a DrovanBridge in a simulated page whose engines are real processes, and checks how it
 * starts, feeds, restarts and ends them. Each test calls `open`, which loads fresh modules and
 * leaves the page, the bridge and the stores in shared variables. What the bridge writes to the
 * engines is read back through `page.toldToEngines()`, while `order` goes the other way round and
 * has an engine print lines or quit, as the bridge would see it in earnest. Since processes answer
 * in their own time, results are mostly awaited with `eventually`; a check that nothing happens
 * has to let time pass first.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { PageInProcess, eventually, removePagePrograms } from '../../../testing/page-in-process';
import type { Task as TaskType } from './tasks/task';

const ann = { id: 'ann', emailAddress: 'ann@example.org', settings: {}, __cls: 'Account' };
const ben = { id: 'ben', emailAddress: 'ben@example.org', settings: {}, __cls: 'Account' };

/**
 * Filled by open for each test. vi.resetModules gives every test its own copies of the modules, so
 * a class or store imported at the top would not be the one that the bridge under test works with.
 */
let page: PageInProcess;
let bridge: InstanceType<typeof import('./drovan-bridge').DrovanBridge>;
let AccountStore: typeof import('./stores/account-store').AccountStore;
let DatabaseStore: typeof import('./stores/database-store').DatabaseStore;
let Actions: typeof import('./actions').Actions;
let Message: typeof import('./models/message').Message;
let Task: typeof TaskType;

async function open(windowType = 'default', accounts: readonly object[] = [ann]) {
  vi.resetModules();
  // Only ann has a password in the keyring. The test about a keyring that keeps a password back
  // relies on ben having none.
  const secrets = { 'ann@example.org-imap': 'hunter2' };
  const settings = { accounts, accountsVersion: 1 };
  // The page comes before the imports, so that modules which look at their surroundings while
  // loading find the settings and secrets of this test.
  page = await PageInProcess.open({ windowType, settings, secrets });
  const { registerModelClasses } = await import('./models/model-classes');
  const { DatabaseObjectRegistry } = await import('../registries/database-object-registry');
  const { DrovanBridge } = await import('./drovan-bridge');
  ({ AccountStore } = await import('./stores/account-store'));
  ({ DatabaseStore } = await import('./stores/database-store'));
  ({ Actions } = await import('./actions'));
  ({ Message } = await import('./models/message'));
  ({ Task } = await import('./tasks/task'));
  const { installHub } = await import('../global/hub');
  installHub({
    FolderSyncProgressStore: { whenCategoryListSynced: async () => {} },
    FocusedPerspectiveStore: { unifiedAccountIds: () => [] },
  } as never);
  registerModelClasses();
  // Engines name classes by __cls, so 'Task' has to lead to the freshly imported class; otherwise
  // the spies on Task.prototype would sit on another one.
  DatabaseObjectRegistry.register('Task', () => Task);
  bridge = new DrovanBridge();
  Object.assign(AppEnv, { drovanBridge: bridge });
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockReturnValue();
});
// The real clock returns first, so that closing the page cannot hang on a faked setTimeout. The
// spies go last and keep the console quiet until then.
afterEach(async () => {
  vi.useRealTimers();
  await page.close();
  vi.restoreAllMocks();
});
afterAll(removePagePrograms);

/** The process ids of all engines so far. */
const engines = () => page.toldToEngines().flatMap(line => line?.pid ?? []);
/**
 * Counts dead engines too: after one crash and one restart the count is 2, though one engine runs.
 * The length must match exactly, so a surplus start also fails the test.
 */
const enginesStarted = (count: number) => eventually(() => expect(engines()).toHaveLength(count));
/** With which the engine was started that began last. */
const accountOfLast = () => {
  const lines = page.toldToEngines();
  // An engine's record begins with the line that has its pid, and its account is the next one.
  // That line may not be written yet, in which case this is undefined, so callers ask again with
  // eventually.
  return lines[lines.findLastIndex(line => line?.pid) + 1];
};
/** What engines were told after their account and identity lines. */
const messages = () => page.toldToEngines().filter(line => line?.type);
const told = (count: number) => eventually(() => expect(messages()).toHaveLength(count));
const stateOf = (id: string) => AccountStore.accountForId(id)!.syncState;
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/** What an engine does whose server takes neither name nor password. */
const REFUSED = { print: '{"error":"ErrorAuthentication","error_service":"imap"}', end: 1 };
/** Makes the account's engine do something. */
const order = (what: object, id = 'ann') => bridge.sendMessageToAccount(id, what as never);

describe('an engine', () => {
  it('gets its account with its passwords, and comes and goes with it', async () => {
    await open();
    await enginesStarted(1);
    await eventually(() => expect(page.toldToEngines()).toHaveLength(3));
    const [start, account, identity] = page.toldToEngines();
    expect(start.args).toEqual(['--mode', 'sync', '--info', 'ann@example.org']);
    // The account was saved with empty settings; the password was added from the keyring, where it
    // is kept under the address and '-imap'.
    expect(account).toMatchObject({
      ...{ id: 'ann', settings: { imap_password: 'hunter2', todo_sync: true }, __cls: 'Account' },
    });
    // Without a saved identity the engine still gets a line for it, holding null.
    expect(identity).toBeNull();

    // The accounts change through the config of another window, with the version raised from 1 to
    // 2, and the bridge has to follow without being called.
    const other = page.configOfWindow();
    other.set('accounts', [ben]);
    other.set('accountsVersion', 2);
    await enginesStarted(2);
    await eventually(() => expect([...bridge.clients().keys()]).toEqual(['ben']));
    expect(stateOf('ben')).toBe('ok');
  });

  it('rests longer after each crash, and gives up after the fifth', async () => {
    await open();
    await enginesStarted(1);
    // Only timeouts and the date are faked, as the engines are real processes. shouldAdvanceTime
    // lets the fake clock run along with the real one, without which the polling in eventually
    // would stand still.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
    // The first crash brings a new engine at once, the next three after 5, 10 and 20 seconds. Four
    // rounds thus lead to the fifth engine, whose crash is the last one.
    for (const [crash, pause] of [0, 5000, 10_000, 20_000].entries()) {
      process.kill(engines().at(-1), 'SIGKILL');
      // Waits until the bridge has noticed the crash. After the first one the successor may
      // already be there between two looks, so a larger number of engines counts as well.
      await eventually(() =>
        expect(bridge.clients().size === 0 || engines().length > crash + 1).toBe(true),
      );
      if (pause > 0) {
        // Halfway through the pause there must be no new engine yet: after crash 1, two engines at
        // 2.5 seconds and the third at 5.
        await vi.advanceTimersByTimeAsync(pause / 2);
        expect(engines()).toHaveLength(crash + 1);
        // Told to nobody for now. The bridge has to keep it for the next engine, so after crash 3
        // three such messages have arrived in all.
        order({ type: `in pause ${crash}` });
        vi.setSystemTime(Date.now() - 3_600_000); // the clock is set back
        await vi.advanceTimersByTimeAsync(pause / 2);
      }
      await enginesStarted(crash + 2);
      await told(crash);
    }
    process.kill(engines().at(-1), 'SIGKILL');
    await eventually(() => expect(stateOf('ann')).toBe('sync_error'));
    expect(AccountStore.accounts()[0]!.syncError).toEqual({
      ...{ code: null, signal: 'SIGKILL', error: null },
    });
    // Three times the longest pause, so a sixth engine would have shown itself by now.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(engines()).toHaveLength(5);

    // The person may try again, but not all the time.
    expect(await bridge.forceRelaunchClient(AccountStore.accounts()[0]!)).toBe(true);
    await enginesStarted(6);
    expect(stateOf('ann')).toBe('ok');
    // Asked again right after the relaunch, the bridge declines.
    expect(await bridge.forceRelaunchClient(AccountStore.accounts()[0]!)).toBe(false);
  });

  // In both cases the database changes without an engine printing a delta, so an open list can
  // learn of it only by being read again.
  it.each([
    ['was killed before it could tell of a change', () => process.kill(engines()[0], 'SIGKILL')],
    [
      'has forgotten its mail without a word',
      () => bridge.resetCacheForAccount(AccountStore.accounts()[0]!),
    ],
  ])('has lists read again when it %s', async (_what, miss) => {
    await open();
    await enginesStarted(1);
    const { ModelDatabase } = await import('../../../testing/model-database');
    const { Folder } = await import('./models/folder');
    const { QuerySubscriptionPool } = await import('./stores/query-subscription-pool');
    // A second connection to the same folder, which writes as an engine would, unnoticed by the
    // stores.
    const database = new ModelDatabase(page.folder);
    let paths: readonly string[] | undefined;
    const end = QuerySubscriptionPool.add(DatabaseStore.findAll(Folder), folders => {
      paths = folders.map(({ path }) => path);
    });
    // The empty result has to come first. Otherwise the folder could already be in the first
    // reading, and the test would pass without a second one.
    await eventually(() => expect(paths).toEqual([]));
    database.persist(new Folder({ id: 'work', accountId: 'ann', path: 'Work' }));
    void miss();
    await eventually(() => expect(paths).toEqual(['Work']));
    end();
    database.close();
  });

  it('starts again when somebody else has stopped it', async () => {
    await open();
    await enginesStarted(1);
    process.kill(engines()[0], 'SIGTERM');
    await enginesStarted(2);
  });

  it('stays away when its login was refused, until the person acts', async () => {
    await open();
    await enginesStarted(1);
    order(REFUSED);
    await eventually(() => expect(stateOf('ann')).toBe('invalid'));
    expect(bridge.clients().size).toBe(0);
    bridge.ensureClients();
    // That nothing starts cannot be awaited, so the test gives a wrong start some time to appear.
    await new Promise(resolve => setTimeout(resolve, 300));
    expect(engines()).toHaveLength(1);

    // A message for an account that was refused starts no engine but shows the person one dialog;
    // ensureClients above has shown none.
    order({ type: 'wake-workers' });
    expect(page.dialogs).toEqual([
      { title: 'Quenby is unable to sync ann@example.org', message: expect.any(String) },
    ]);
    // Setting the state back to 'ok' is what lets the engine start again.
    Actions.updateAccount('ann', { syncState: 'ok' });
    await enginesStarted(2);
  });

  it('tries a refused password again more and more seldom, until it is let in', async () => {
    await open();
    await enginesStarted(1);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
    // Each pause may be half as long again, so that several computers do not come back together.
    for (const [index, pause] of [10 * MINUTE, HOUR, 24 * HOUR].entries()) {
      order(REFUSED);
      await eventually(() => expect(bridge.clients().size).toBe(0));
      await eventually(() => expect(stateOf('ann')).toBe('invalid'));
      // With the pause of 10 minutes: after 9 there is no new engine, and 7 minutes later, at 16,
      // there must be one, as the pause can grow to 15 at most.
      await vi.advanceTimersByTimeAsync(pause - MINUTE);
      expect(engines()).toHaveLength(index + 1);
      await vi.advanceTimersByTimeAsync(pause / 2 + 2 * MINUTE);
      await enginesStarted(index + 2);
      // A new attempt is not yet a success. The account stays 'invalid' and the engine learns from
      // wasRefused that it is on trial.
      expect(stateOf('ann')).toBe('invalid');
      await eventually(() => expect(accountOfLast()).toMatchObject({ wasRefused: true }));
    }
    const tell = (state: object) => {
      const modelJSONs = [{ accountId: 'ann', ...state }];
      const delta = { type: 'persist', modelClass: 'ProcessState', modelJSONs };
      order({ print: `${JSON.stringify(delta)}\n` });
    };
    const { OnlineStatusStore } = await import('./stores/online-status-store');
    // The disk error is a visible sign that the message has been handled; only then does it mean
    // something that the account is still 'invalid'.
    tell({ isLoginAwaited: true, diskError: true });
    await eventually(() => expect(OnlineStatusStore.hasRoomOnDisk()).toBe(false));
    expect(stateOf('ann')).toBe('invalid');
    tell({ isLoginAwaited: false });
    await eventually(() => expect(stateOf('ann')).toBe('ok'));
  });

  // The times are offsets from now, and the last column says whether ann gets an engine. What
  // counts at the start is untilAskedFor: once it has passed, she is tried even if until is 20
  // hours away. A rest of 99 hours is longer than the longest pause, 24 hours and half as much
  // again, so it is not believed.
  it.each([
    ['was refused by an earlier version', undefined, 1],
    ['was refused long ago', { refusals: 3, until: 20 * HOUR, untilAskedFor: -MINUTE }, 1],
    ['was refused just now', { refusals: 3, until: 24 * HOUR, untilAskedFor: HOUR }, 0],
    ['has a clock that was wrong', { refusals: 3, until: 99 * HOUR, untilAskedFor: 99 * HOUR }, 1],
  ])('that %s may be tried when the program starts', async (_when, rest, count) => {
    const now = Date.now();
    const times = rest && {
      ...{ ...rest, until: now + rest.until, untilAskedFor: now + rest.untilAskedFor },
    };
    // Ben's engine starts in each case and shows that the bridge is at work, so the expected
    // number is 1 or 2.
    await open('default', [ben, { ...ann, syncState: 'invalid', syncError: { rest: times } }]);
    await enginesStarted(1 + count);
    await new Promise(resolve => setTimeout(resolve, 300));
    expect(engines()).toHaveLength(1 + count);
    expect(stateOf('ann')).toBe('invalid');
  });

  it('starts at once with a new password, also when the old one is refused meanwhile', async () => {
    await open();
    await enginesStarted(1);
    order(REFUSED);
    await eventually(() => expect(stateOf('ann')).toBe('invalid'));
    expect(await bridge.forceRelaunchClient(AccountStore.accounts()[0]!)).toBe(true);
    await enginesStarted(2);
    await eventually(() => expect(accountOfLast()).toMatchObject({ wasRefused: true }));
    const { Account } = await import('./models/account');
    const settings = { imap_password: 'hunter3' };
    // Not awaited, so that the refusal of the old password falls into the middle of the change. It
    // must not be held against the new password, hence wasRefused is false for the third engine.
    const added = AccountStore.addAccount(
      new Account({ ...ann, provider: 'imap', settings, authedAt: new Date() }),
    );
    order(REFUSED);
    await added;
    await enginesStarted(3);
    await eventually(() => expect(accountOfLast()).toMatchObject({ settings, wasRefused: false }));
    expect(stateOf('ann')).toBe('ok');
  });

  it('starts again by itself when only the keyring had kept its password back', async () => {
    await open('default', [ben]);
    await enginesStarted(1);
    order(REFUSED, 'ben');
    await eventually(() => expect(stateOf('ben')).toBe('invalid'));
    bridge.ensureClients();
    await new Promise(resolve => setTimeout(resolve, 300));
    expect(engines()).toHaveLength(1);

    const { KeyManager } = await import('../key-manager');
    // The same call to ensureClients that did nothing before now starts an engine, because the
    // keyring has a password that was not there at the refusal.
    await KeyManager.replacePassword('ben@example.org-imap', 'hunter3');
    bridge.ensureClients();
    await enginesStarted(2);
    expect(stateOf('ben')).toBe('ok');
  });

  it('starts again for another identity', async () => {
    await open();
    await enginesStarted(1);
    const { IdentityStore } = await import('./stores/identity-store');
    // While the old one is ending.
    IdentityStore.listen(() => order({ type: 'wake-workers' }));
    await IdentityStore.saveIdentity({ id: 'i', token: 't' });
    await enginesStarted(2);
    await told(1);
    // The last three lines are account, identity and message, so the one before the last is the
    // identity. This also shows that the message went to the new engine and not to the ending one.
    expect(page.toldToEngines().at(-2)).toEqual({ id: 'i', token: 't' });
  });

  it('starts again when its account has another password, server or alias', async () => {
    await open();
    await enginesStarted(1);
    const { Account } = await import('./models/account');
    const settings = { imap_host: 'new', imap_password: 'hunter3' };
    const authedAt = new Date();
    const again = new Account({ ...ann, provider: 'imap', settings, authedAt });
    await AccountStore.addAccount(again);
    await enginesStarted(2);
    Actions.updateAccount('ann', { label: 'Work' });
    // As long as nothing follows the identity, the account is the line before the last. The new
    // label alone must not cost a restart, so there are still two engines.
    await eventually(() => expect(page.toldToEngines().at(-2)).toMatchObject({ settings }));
    expect(engines()).toHaveLength(2);
    const aliases = ['Ann <hello@example.org>'];
    Actions.updateAccount('ann', { aliases });
    await enginesStarted(3);
    await eventually(() => expect(page.toldToEngines().at(-2)).toMatchObject({ aliases }));
  });

  it('makes room for a reset, and then gets what it was told meanwhile', async () => {
    await open();
    await enginesStarted(1);
    const reset = bridge.resetCacheForAccount(AccountStore.accounts()[0]!);
    order({ type: 'wake-workers' });
    await reset;
    await enginesStarted(3);
    await told(1);
    // Takes the mode from the start lines and the type from messages; account and identity lines
    // have neither and drop out. The message sent during the reset must come after the second
    // 'sync', not go to the engine that resets.
    const modes = page.toldToEngines().flatMap(line => line?.args?.[1] ?? line?.type ?? []);
    expect(modes).toEqual(['sync', 'reset', 'sync', 'wake-workers']);
    const titles = page.dialogs.map(dialog => (dialog as { title: string }).title);
    expect(titles).toEqual(['Cleanup Started', 'Cleanup Complete']);
  });
});

describe('what the person does', () => {
  beforeEach(() => open('default', [ann, ben]));

  it('reaches the engine of the account', async () => {
    const task = new Task({ accountId: 'ann', status: 'complete', source: 'Test' });
    Actions.queueTask(task);
    // An empty list and the unknown id below must lead to no message, which the exact count of 10
    // proves.
    Actions.queueTasks([]);
    Actions.cancelTask(task);
    Actions.cancelTask('unknown');
    const message = (id: string, accountId: string) => new Message({ id, accountId });
    // Split by account: 1 and 3 go to ann's engine in one message, 2 to ben's.
    Actions.fetchBodies([message('1', 'ann'), message('2', 'ben'), message('3', 'ann')]);
    Actions.fetchFilesOf([message('2', 'ben')]);
    await enginesStarted(2);
    const { Folder } = await import('./models/folder');
    Actions.lookAtFolders([new Folder({ id: 'plans', accountId: 'ann' })]);
    page.tell('run-calendar-sync');
    page.tell('run-contact-sync');
    // One task, one cancellation, two for bodies, one each for files and folders, and four for
    // calendars: two commands for two engines. arrayContaining looks at neither order nor
    // repetition, so this number is what vouches for the four.
    await told(10);
    // The task was made with the status 'complete'; queueing sets it to 'local'.
    const json = { id: task.id, aid: 'ann', status: 'local', source: 'Test', __cls: 'Task' };
    expect(messages()).toEqual(
      expect.arrayContaining([
        { type: 'queue-task', task: json },
        { type: 'cancel-task', taskId: task.id },
        { type: 'need-bodies', ids: ['1', '3'] },
        { type: 'need-bodies', ids: ['2'] },
        { type: 'need-files', ids: ['2'] },
        { type: 'look-at-folders', ids: ['plans'] },
        ...Array<object>(4).fill({ type: 'sync-calendar' }),
      ]),
    );
  });

  it('keeps a closed laptop awake when others have to hear of a meeting', async () => {
    const { DatabaseObjectRegistry } = await import('../registries/database-object-registry');
    const { EventRSVPTask } = await import('./tasks/event-rsvp-task');
    const { MeetingChangeTask } = await import('./tasks/meeting-change-task');
    const answer = new EventRSVPTask({ accountId: 'ann' });
    class MovedMeeting extends MeetingChangeTask {
      guests = 0;
      writeLetters = () =>
        Array.from({ length: this.guests }, () => new EventRSVPTask({ senderName: 'Ann' }));
    }
    DatabaseObjectRegistry.register('EventRSVPTask', () => EventRSVPTask);
    DatabaseObjectRegistry.register('MovedMeeting', () => MovedMeeting);
    const held = () => page.sent.filter(([name]) => name === 'application:mail-departs').length;
    // The guests are assigned afterwards, because the field's initial 0 is set after the parent's
    // constructor and would overwrite a value passed to it.
    const move = (guests: number) =>
      Object.assign(new MovedMeeting({ accountId: 'ann' }), { guests });
    const counts = [new Task({ accountId: 'ann' }), move(0), move(1), answer].map(task => {
      Actions.queueTask(task);
      return held();
    });
    // A running total: a plain task and a meeting without guests add nothing, a meeting with one
    // letter to write adds one, and an answer to an invitation another.
    expect(counts).toEqual([0, 0, 1, 2]);
  });

  it('comes back to them when it cannot be done', async () => {
    class StrangeTask extends Task {}
    class PickyTask extends Task {
      override willBeQueued() {
        throw new Error('Not today');
      }
    }
    const { DatabaseObjectRegistry } = await import('../registries/database-object-registry');
    DatabaseObjectRegistry.register('PickyTask', () => PickyTask);
    const fine = new Task({ accountId: 'ann' });
    const queue =
      (...tasks: TaskType[]) =>
      () =>
        Actions.queueTasks(tasks);
    expect(queue(new StrangeTask({ accountId: 'ann' }))).toThrow('registred with the Database');
    expect(queue(new Task())).toThrow('must have an accountId. Check your instance of Task.');
    // The tasks are taken in order and the error stops the rest: the first one reaches the engine,
    // the one after the picky task does not, so exactly one message is told.
    expect(queue(fine, new PickyTask({ accountId: 'ann' }), fine)).toThrow('Not today');
    await told(1);
  });
});

describe('what an engine says', () => {
  const task = (id: string, fields: object) => ({ id, aid: 'ann', ...fields, __cls: 'Task' });
  const line = (modelClass: string, ...modelJSONs: object[]) =>
    JSON.stringify({ type: 'persist', modelClass, modelJSONs });

  it('goes to the other windows first, then to the lists, then to the tasks', async () => {
    await open();
    const happened: string[] = [];
    // Notes how much had been sent when the lists heard of the change. '2 sent' means that the
    // line of the tasks, the second one, had already gone to the other windows.
    DatabaseStore.listen(({ objects }) => {
      happened.push(`${page.sent.length} sent, ${objects.map(({ id }) => id)} changed`);
    });
    // Throws on purpose: the failing hook of t1 must be reported but must not keep t2 from hearing
    // of its error.
    vi.spyOn(Task.prototype, 'onSuccess').mockImplementation(function (this: TaskType) {
      happened.push(`${this.id} succeeded`);
      throw new Error('A hook that fails');
    });
    vi.spyOn(Task.prototype, 'onError').mockImplementation(function (this: TaskType, { key }) {
      happened.push(`${this.id} failed: ${key}`);
    });
    const error = { key: 'oops' };
    // Only a complete task is told how it went, so t3 hears nothing, though it has an error.
    const tasks = line(
      'Task',
      task('t1', { status: 'complete', error: null }),
      task('t2', { status: 'complete', error }),
      task('t3', { status: 'remote', error }),
    );
    const folders = line('Folder', { id: 'f', __cls: 'Folder' });
    // None of these is a usable delta. They must be passed over without being sent on or reported,
    // and without disturbing the lines after them.
    const others = ['Waiting for more', '', 'hello', '{oops', '{"type":"persist"}'];
    // A class that this window does not know still goes to the others; the failure to convert it
    // is reported here.
    const unknown = line('Thing', { id: 'x', __cls: 'Thing' });
    order({ print: [...others, unknown, tasks, folders, ''].join('\n') });
    await eventually(() => expect(happened).toHaveLength(4));
    expect(happened).toEqual([
      '2 sent, t1,t2,t3 changed',
      't1 succeeded',
      't2 failed: oops',
      '3 sent, f changed',
    ]);
    expect(page.sent).toEqual(
      [unknown, tasks, folders].map(text => ['drovan-bridge-rebroadcast-to-all', text]),
    );
    expect(page.reported.map(String)).toEqual([
      'Error: convertToModel: __cls is not a known class.',
      'Error: A hook that fails',
    ]);
  });

  it('goes to the other windows without the cards of contacts', async () => {
    await open();
    const ben = { id: 'c', name: 'Ben', __cls: 'Contact' };
    order({ print: `${line('Contact', { ...ben, info: { vcf: 'BEGIN:VCARD' } })}\n` });
    const told = ['drovan-bridge-rebroadcast-to-all', line('Contact', ben)];
    await eventually(() => expect(page.sent).toEqual([told]));
  });

  it('about itself stays in the main window', async () => {
    await open();
    const { OnlineStatusStore } = await import('./stores/online-status-store');
    const changed = vi.fn();
    DatabaseStore.listen(changed);
    const secrets = { ...ann, settings: { refresh_token: 'new' } };
    const state = line('ProcessState', { accountId: 'ann', connectionError: true });
    order({ print: `${state}\n${line('ProcessAccountSecretsUpdated', secrets)}\n` });
    // The state was printed before the secrets, so once the token is in the keyring the state has
    // been handled too and can be checked at once.
    await eventually(() =>
      expect(page.secrets).toMatchObject({ 'ann@example.org-refresh-token': 'new' }),
    );
    expect(OnlineStatusStore.isOnline()).toBe(false);
    expect([changed.mock.calls, page.sent]).toEqual([[], []]);
  });

  it('reaches the other windows, where no task is told', async () => {
    await open('composer');
    const changed = vi.fn();
    DatabaseStore.listen(changed);
    const onSuccess = vi.spyOn(Task.prototype, 'onSuccess');
    // In a composer window the news comes from the main window instead of an engine. Task hooks
    // must stay silent here, or they would run once in each window.
    page.tell('drovan-bridge-message', line('Task', task('t', { status: 'complete' })));
    expect(changed).toHaveBeenCalledWith(
      expect.objectContaining({ objectClass: 'Task', objects: [expect.any(Task)] }),
    );
    expect(onSuccess).not.toHaveBeenCalled();
    expect(bridge.clients().size).toBe(0);
  });
});

it('keeps the window until the others have heard the last news, and then ends the engines', async () => {
  await open();
  await enginesStarted(1);
  const done = vi.fn();
  const [mayUnload] = page.beforeUnload;
  expect(mayUnload!(done)).toBe(true);
  page.openWindowCount = 2;
  // With another window open the first call holds the window back and calls done later. The second
  // call, made while that is pending, lets it go, and done must still run just once.
  expect([mayUnload!(done), mayUnload!(done)]).toEqual([false, true]);
  await eventually(() => expect(done).toHaveBeenCalledOnce());
  page.readyToUnload[0]!();
  // Signal 0 does nothing to a process but fails with ESRCH when it no longer exists.
  await eventually(() => expect(() => process.kill(engines()[0], 0)).toThrow('ESRCH'));
  expect(engines()).toHaveLength(1);
});

// The first line of what was read may be cut off, so it is dropped: 'half' goes, 'whole' stays,
// and of 4000 x and 2000 y only the y remain. A single line without a newline is kept, and a log
// that does not exist gives an empty text.
it.each([
  ['one line', 'one line'],
  ['half\nwhole\n', 'whole\n'],
  [`${'x'.repeat(4000)}\n${'y'.repeat(2000)}`, 'y'.repeat(2000)],
  [null, ''],
])('gives the end of a log in whole lines', async (log, tail) => {
  await open('default', []);
  if (log !== null) await writeFile(join(page.folder, 'drovan-ann.log'), log);
  expect(await bridge.tailClientLog('ann')).toBe(tail);
});

it('switches the detailed log off again, also when its time has run out', async () => {
  await open('default', []);
  const until = () => page.config.get('core.sync.verboseUntil');
  await bridge.toggleVerboseLogging();
  expect(until()).toBeGreaterThan(Date.now() + 29 * 60 * 1000);
  // One millisecond after the epoch: long past, yet not 0. The next toggle must still count the
  // log as switched on and set 0, rather than start another half hour.
  page.config.set('core.sync.verboseUntil', 1);
  await bridge.toggleVerboseLogging();
  expect(until()).toBe(0);
  const titles = page.dialogs.map(dialog => (dialog as { title: string }).title);
  expect(titles.map(title => title.split(' ').at(-1))).toEqual(['enabled', 'disabled']);
  expect(page.sent.slice(0, 2)).toEqual([
    ['application:relaunch'],
    ['command', 'application:quit'],
  ]);
});
