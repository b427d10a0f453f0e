import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { removePagePrograms } from '../../../testing/page-in-process';
import { openRulesBed, type RulesBed } from '../../../testing/rules-bed';
import type { Message } from '../flux/models/message';
import type { Task } from '../flux/tasks/task';
import type { MailRule, RuleCondition } from './mail-rule';

let bed: RulesBed;
/** What the rules have led to, in order. */
let done: string[];

beforeAll(async () => {
  bed = await openRulesBed();
  const { Actions, Thread } = bed;
  // Unread and without a star unless told otherwise. A rule that marks as read or stars thus has
  // something to do on `t1`, and nothing on `t2`, which is stored as read and starred.
  const thread = (id: string, accountId: string, more = {}) =>
    new Thread({ id, accountId, folders: [], labels: [], unread: true, starred: false, ...more });
  const label = (path: string, role = '') =>
    new bed.Label({ id: `gmail-${path}`, accountId: 'gmail', path, role });
  const labels = [label('inbox', 'inbox'), label('sent', 'sent'), label('Club')];
  bed.mail.persist(
    thread('t1', 'ann'),
    thread('t2', 'ann', { unread: false, starred: true }),
    thread('t3', 'gmail', { labels }),
  );
  // Both listeners look up `done` when they are called, so a test may put a new array in its place
  // between two runs.
  Actions.queueTasks.listen((tasks: readonly Task[]) => done.push(...tasks.map(described)));
  Actions.composeAndSendForward.listen(({ message, to }) =>
    done.push(`forward ${message!.id} to ${to[0]!.email}`),
  );
});
beforeEach(() => {
  done = [];
  localStorage.clear();
});
afterEach(() => void vi.restoreAllMocks());
afterAll(async () => {
  await bed.close();
  await removePagePrograms();
});

/**
 * Names the threads, then the messages, then the change. A task for two threads reads "t2,t1
 * trash"; one for a single message in the trash reads "thrown1 Bills", as its list of threads is
 * empty.
 */
function described(task: Task): string {
  const json = task.toJSON() as any;
  const { threadIds, messageIds, unread, starred, folder, labelsToAdd, labelsToRemove } = json;
  const labels = [
    ...(labelsToAdd ?? []).map(({ path }: { path: string }) => `+${path}`),
    ...(labelsToRemove ?? []).map(({ path }: { path: string }) => `-${path}`),
  ];
  // The first that applies wins: the path of a folder, then read, then starred, then the labels
  // added and removed, as in "+Bills -inbox -Club".
  const change =
    folder?.path ?? (unread === false ? 'read' : starred ? 'starred' : labels.join(' '));
  expect(task).toMatchObject({ source: 'Mail Rules', canBeUndone: false });
  return `${[...threadIds, ...messageIds]} ${change}`;
}

/**
 * Has neither a date nor a folder unless a test gives them. Without a folder it cannot count as
 * moved while it waited, and without a date it does not count as older than a rule on the server.
 */
const message = (
  id: string,
  { sender = 'joe@example.com', name = 'Joe', ...more }: Record<string, any> = {},
) =>
  new bed.Message({
    ...{ id, threadId: 't1', accountId: 'ann', subject: 'Hello', body: 'Hi', files: [] },
    ...{ from: [new bed.Contact({ email: sender, name })], ...more },
  });

const subjectHas = (value: string): RuleCondition => ({
  ...{ templateKey: 'subject', comparatorKey: 'contains', value },
});

/** Written as "moveToTrash" or "forward boss@example.com". */
const actions = (...texts: string[]) =>
  texts.map(text => {
    // A text without a space leaves the value undefined. Some tests write a bare "changeFolder"
    // for just that reason, to get an action that fails.
    const [templateKey, value] = text.split(' ');
    return { templateKey: templateKey!, value };
  });

/**
 * Has no id, account or mode of its own: the bed completes it, and its name then serves as the id
 * in `reasons` and in `keepServerRules`. Whoever goes around `setRules` has to give these fields.
 */
const rule = (name: string, texts: string[], more: Partial<MailRule> = {}) => ({
  ...{ name, actions: actions(...texts), conditions: [subjectHas('hello')], ...more },
});

const reasons = () =>
  bed.MailRulesStore.disabledRules().map(({ id, disabledReason }) => `${id}: ${disabledReason}`);

/**
 * Returns the live array, not a copy. A second call within a test adds to the lines of the first
 * unless `done` is replaced in between.
 */
async function process(rules: Partial<MailRule>[], messages: Message[], options = {}) {
  bed.setRules(...rules);
  await bed.MailRulesProcessor.processMessages(messages, options);
  return done;
}

it('acts once on a conversation, and forwards each of its messages', async () => {
  const rules = [rule('a', ['markAsRead', 'changeFolder ann-Bills', 'forward boss@example.com'])];
  const messages = [
    message('m1'),
    message('m2', { sender: 'gmail@example.org' }),
    message('m3', { subject: 'Bye' }),
  ];
  // Forwards come first although the rule names them last: they leave while the actions are gone
  // through, whereas the tasks are queued together after the last action. The third message does
  // not meet the condition, but its conversation is changed on account of the other two.
  expect(await process(rules, messages)).toEqual([
    'forward m1 to boss@example.com',
    'forward m2 to boss@example.com',
    't1 read',
    't1 Bills',
  ]);
});

it.each([
  ['from the person', { sender: 'Ann@example.org' }],
  ['from whom it would go to', { sender: 'BOSS@example.com' }],
  [
    'that a server has certified for whom it would go to',
    { sender: 'posta-certificata@gestore.example', name: 'Per conto di: boss@example.com' },
  ],
  ['forwarded by another account', { sender: 'gmail@example.org', subject: 'Fwd: Hello' }],
  ['that is a draft', { draft: true }],
  ['of another account', { accountId: 'gmail' }],
  ['in the spam folder', { folder: { path: 'Junk', role: 'spam' } }],
  ['in the trash', { folder: { path: 'Bin', role: 'trash' } }],
])('does not forward mail %s', async (_what, more) => {
  const forwards = rule('a', ['forward boss@example.com']);
  expect(await process([forwards], [message('m1', more)])).toEqual([]);
  // Declining to forward is no failure, so the rule stays switched on.
  expect(reasons()).toEqual([]);
});

it.each([
  ['ann-inbox', ['t2 trash', 'forward m1 to boss@example.com']],
  ['ann-Bills', ['forward m1 to boss@example.com']],
  ['ann-spam', []],
])('leaves new mail in %j if somebody has put it there before its turn', async (id, expected) => {
  const folder = (id: string) => new bed.Folder({ id, accountId: 'ann', role: id.split('-')[1] });
  // In `t2`, because the first test had a rule file `t1` into ann-Bills and the processor
  // remembers that. In `t1`, the message found in ann-Bills would pass for one that a rule had
  // taken along, and would be thrown away.
  const news = message('m1', { threadId: 't2', folder: folder('ann-inbox') });
  // The stored copy lies in the folder of the case while the message handed over still names the
  // inbox. If the two differ, only forwards are carried out, and in spam not even those.
  bed.mail.persist(Object.assign(news.clone(), { folder: folder(id) }));
  const rules = [rule('a', ['moveToTrash']), rule('b', ['forward boss@example.com'])];
  expect(await process(rules, [news])).toEqual(expected);
});

it('takes mail out of the folder where a rule finds it, also after another one has moved it', async () => {
  const folder = (id: string) => new bed.Folder({ id, accountId: 'ann', role: id.split('-')[1] });
  const left: string[] = [];
  const stopListening = bed.Actions.queueTasks.listen(tasks => {
    for (const task of tasks as any[])
      left.push(`${task.threadIds} from ${task.previousFolder.id}`);
  });
  const found = [
    message('f1', { folder: folder('ann-inbox') }),
    message('f2', { folder: folder('ann-archive'), threadId: 't2' }),
  ];
  const rules = [rule('a', ['changeFolder ann-Bills']), rule('b', ['moveToTrash'])];
  await process(rules, found);
  // The first rule needs a task for each folder it takes mail from. It then records ann-Bills for
  // both conversations, so the second rule finds them together and needs one task. Emptying the
  // list here keeps the next run apart.
  expect(left.splice(0)).toEqual([
    ...['t1 from ann-inbox', 't2 from ann-archive', 't1,t2 from ann-Bills'],
  ]);
  // The inbox is being sorted, whichever message of its conversations the rule holds for.
  await process(rules.slice(1), found, { forReprocessing: true });
  expect(left).toEqual(['t1,t2 from ann-inbox']);
  stopListening();
});

it('asks the mail server for a folder that another device has just made with its rule', async () => {
  const made = { id: 'ann-Trip', accountId: 'ann', path: 'Trip', role: '' };
  // Stands for the sync engine: the folder is missing when the rule looks for it, and appears once
  // it has been asked for. The processor waits up to 15 seconds for that before it goes on
  // without.
  const sendSyncMailNow = vi.fn(() => bed.mail.persist(new bed.Folder(made)));
  Object.assign(AppEnv, { drovanBridge: { sendSyncMailNow } });
  expect(await process([rule('a', ['changeFolder ann-Trip'])], [message('m1')])).toEqual([
    't1 Trip',
  ]);
  expect(reasons()).toEqual([]);
});

it('keeps stopped messages from later rules, but not their conversation', async () => {
  // The first rule both stops and fails, since its "changeFolder" has no value. Stopping is noted
  // before the actions are applied, so it holds even though the rule is switched off. The second
  // has no conditions and, as all of none are met, holds for each message it is given.
  const rules = [
    rule('stop', ['stopProcessing', 'changeFolder']),
    rule('all', ['star'], { conditions: [] }),
  ];
  expect(await process(rules, [message('m1')])).toEqual([]);
  expect(reasons()).toEqual(['stop: Error: A folder is required.']);
  expect(await process(rules, [message('m1'), message('m2', { subject: 'Bye' })])).toEqual([
    't1 starred',
  ]);
});

it('leaves rules to the mail server, with what they stop', async () => {
  const { keepServerRules } = await import('../sieve/publish-status');
  keepServerRules('ann', ['server', 'sends']);
  const rules = [
    rule('sends', ['forward boss@example.com', 'moveToTrash']),
    rule('server', ['star', 'stopProcessing']),
    rule('local', ['markAsRead'], { conditions: [] }),
  ];
  const messages = [message('m1'), message('m2', { threadId: 't1', subject: 'Bye' })];
  // Both server rules hold for `m1`, but are left to the server; the processor still works out
  // that "server" stops it, so "local" never sees it. `m2` meets neither and is marked as read.
  expect(await process(rules, messages.slice(0, 1))).toEqual([]);
  expect(await process(rules, messages.slice(1))).toEqual(['t1 read']);
  done = [];
  // When older mail is sorted, a server rule is carried out here unless it forwards. "sends" is
  // therefore passed over with its move to the trash, too.
  expect(await process(rules, messages, { forReprocessing: true })).toEqual([
    't1 starred',
    't1 read',
  ]);
  done = [];
  // A minute older than the moment the server got the rules, so the server cannot have sorted it
  // and "server" is due here. "sends" is not: nothing shows whether the message has been
  // forwarded.
  const older = { date: new Date(Date.now() - 60_000) };
  expect(await process(rules, [message('m1', older)])).toEqual(['t1 starred']);
  // What it would forward once more stays where the server has left it.
  const last = rule('sends', ['forward boss@example.com', 'stopProcessing']);
  done = [];
  expect(await process([last, rules[2]!], messages.slice(0, 1), { forReprocessing: true })).toEqual(
    [],
  );
  keepServerRules('ann', []);
});

it('sorts later what a mail server had no rules for any more', async () => {
  const { keepServerRules, forgetServerRules, noteLapse } = await import('../sieve/publish-status');
  const { noteForwardMarks } = await import('../sieve/forward-marks');
  keepServerRules('ann', ['lost', 'kept']);
  const folder = new bed.Folder({
    id: 'ann-inbox',
    accountId: 'ann',
    path: 'inbox',
    role: 'inbox',
  });
  const arrive = async ({ hasReturned = false } = {}) => {
    // A second ahead, so that the messages are newer than the rules on the server and are left to
    // it.
    const date = new Date(Date.now() + 1000);
    const arrived = ['m1', 'm2'].map((id, index) =>
      message(id, { folder, date, threadId: `t${index + 1}` }),
    );
    // The person has moved the other one meanwhile.
    bed.mail.persist(arrived[0]!, Object.assign(arrived[1]!.clone(), { folder: null }));
    // Both messages are noted with the inbox as their folder. Later the stored `m2` has none, so
    // it no longer counts as untouched: it may still be forwarded, but only `t1` is thrown away.
    const lost = rule('lost', ['moveToTrash', 'forward boss@example.com']);
    expect(await process([lost, rule('kept', ['markAsRead'])], arrived)).toEqual([]);
    forgetServerRules('ann');
    keepServerRules('ann', ['kept']);
    if (hasReturned) {
      // After a lapse the server has all its rules again, but mail may have slipped through
      // meanwhile. All rules of the account are then caught up on, which is why "kept" marks `t1`
      // as read as well.
      noteLapse('ann');
      keepServerRules('ann', ['lost', 'kept']);
    }
    // Asked twice to show that nothing is done twice: the first time takes the notes away. There
    // is no promise to wait for, so the message after it, which meets no rule, is queued behind
    // and awaited instead.
    for (const _again of [1, 2]) bed.MailRulesProcessor.serversWereAsked(['ann', 'gmail']);
    await bed.MailRulesProcessor.processMessages([message('other', { subject: 'Bye' })]);
    keepServerRules('ann', ['lost', 'kept']);
    return done.splice(0);
  };
  const redirect = 'redirect :copy "boss@example.com";';
  noteForwardMarks('ann', { activeScript: redirect });
  expect(await arrive()).toEqual(['t1 trash']);
  // From here on a message shows if the server has forwarded it, and the sync engine looks.
  noteForwardMarks('ann', { activeScript: `addflag "quenby-forwards-1";\n${redirect}` });
  const all = [...['m1', 'm2'].map(id => `forward ${id} to boss@example.com`), 't1 trash'];
  expect(await arrive()).toEqual(all);
  expect(await arrive({ hasReturned: true })).toEqual([...all, 't1 read']);
  keepServerRules('ann', []);
});

it('knows from the mail server what only that can find out', async () => {
  const { meetsRuleKeyword } = await import('../utils/rule-keywords');
  const exists = (field: string) => [{ templateKey: 'header', comparatorKey: 'exists', field }];
  const rulesAbout = (field: string) => [
    rule('list', ['star', 'stopProcessing'], { conditions: exists(field) }),
    rule('all', ['markAsRead'], { conditions: [] }),
  ];
  expect(await process(rulesAbout('List-Id'), [message('m1')])).toEqual(['t1 read']);
  done = [];
  const met = { id: 'list', conditionMode: 'all', conditions: exists('List-Id') } as const;
  // The message carries no headers here, only the keyword by which the server says that this rule,
  // with these conditions, holds. Without it the first rule finds nothing, and the second marks
  // the conversation as read.
  const marked = message('m1', { metRules: [meetsRuleKeyword(met)] });
  expect(await process(rulesAbout('List-Id'), [marked])).toEqual(['t1 starred']);
  done = [];
  // The mark tells nothing of what the person has changed the rule to.
  expect(await process(rulesAbout('X-Spam'), [marked])).toEqual(['t1 read']);
});

it.each(['header', 'body'])('touches no older mail that a rule by %s may protect', async key => {
  const conditions = [{ templateKey: key, comparatorKey: 'contains', field: 'A', value: 'family' }];
  const rules = [
    rule('read', ['markAsRead']),
    rule('stop', ['stopProcessing'], { conditions }),
    rule('all', ['moveToTrash']),
  ];
  // Neither the text nor the headers are there to be read, so whether "stop" holds stays unknown.
  // It is then taken to stop all mail of the account: the rule before it has acted, the one after
  // it gets nothing.
  const older = [message('m1', { body: undefined })];
  expect(await process(rules, older, { forReprocessing: true })).toEqual(['t1 read']);
});

it('carries out here what a mail server turns out not to do, also by the headers of new mail', async () => {
  const { keepServerRules, forgetServerRules } = await import('../sieve/publish-status');
  const byHeader = (value: string) => [
    { templateKey: 'header', field: 'List-Id', comparatorKey: 'contains', value },
  ];
  const lists = rule('lists', ['changeFolder ann-Bills'], { conditions: byHeader('idle') });
  const news = () => {
    const arrived = ['idle', 'busy'].map((name, index) =>
      message(`m${index + 1}`, {
        date: new Date(Date.now() + 1000),
        folder: new bed.Folder({ id: 'ann-inbox', path: 'inbox', role: 'inbox' }),
        threadId: `t${index + 1}`,
        headerFields: [['list-id', `${name}.example.org`]],
      }),
    );
    // Stored as well, since catching up reads the messages from the database and compares their
    // folders with those noted.
    bed.mail.persist(...arrived);
    return arrived;
  };
  expect(await process([lists], news())).toEqual(['t1 Bills']);

  const leftBy = async (changed: Partial<MailRule>) => {
    done = [];
    keepServerRules('ann', ['lists']);
    expect(await process([lists], news())).toEqual([]);
    // Somebody else has put their rules in the place of ours.
    forgetServerRules('ann');
    bed.setRules(changed);
    bed.MailRulesProcessor.serversWereAsked(['ann']);
    return process([changed], [message('other', { subject: 'Bye' })]);
  };
  // Only the message from "idle" was noted, and it is moved without looking at headers again. The
  // note is kept under the conditions too, so the rule changed to "busy" finds none, and the old
  // one is dropped.
  expect(await leftBy(lists)).toEqual(['t1 Bills']);
  expect(await leftBy({ ...lists, conditions: byHeader('busy') })).toEqual([]);
});

it('has later rules act on what the mail server has thrown away, and on nothing else there', async () => {
  const { keepServerRules } = await import('../sieve/publish-status');
  keepServerRules('ann', ['shop']);
  const rules = [
    rule('shop', ['moveToTrash'], { conditions: [subjectHas('shop')] }),
    rule('bills', ['changeFolder ann-Bills', 'forward boss@example.com', 'star'], {
      conditions: [{ templateKey: 'subject', comparatorKey: 'matchesExpression', value: 'bill' }],
    }),
  ];
  const folder = new bed.Folder({ id: 'ann-trash', path: 'trash', role: 'trash' });
  const since = Date.now() + 1000;
  const arrived = (id: string, subject: string, milliseconds = 0, more = {}) =>
    message(id, { subject, folder, date: new Date(since + milliseconds), ...more });
  const news = [
    arrived('thrown1', 'A bill of the shop'),
    arrived('thrown2', 'News of the shop'),
    arrived('thrown3', 'A bill of somebody else'),
    arrived('thrown4', 'A bill of the shop from before the rule', -60_000),
    arrived('thrown5', 'A bill of the shop that somebody has read', 0, { unread: false }),
  ];
  // Only the first passes: "shop" holds for it, it is newer than that rule, it is unread, and it
  // is about a bill. The second fails the expression, the third was not thrown away by "shop", the
  // fourth is too old, the fifth has been read. The changes name the message, not its
  // conversation, as other mail of that may lie in the trash for other reasons.
  expect(await process(rules, news)).toEqual([
    'forward thrown1 to boss@example.com',
    'thrown1 Bills',
    'thrown1 starred',
  ]);
  done = [];
  expect(await process(rules, news, { forReprocessing: true })).toEqual([]);
});

it('goes on where the database could not be read for a moment, with all rules switched on', async () => {
  const { DatabaseStore } = await import('../flux/stores/database-store');
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const query = DatabaseStore._query.bind(DatabaseStore);
  let reads = 0;
  vi.spyOn(DatabaseStore, '_query').mockImplementation((...args) =>
    ++reads % 2 === 1
      ? Promise.reject(new Error('The process that reads the database ended unexpectedly'))
      : query(...args),
  );
  const rules = [rule('a', ['forward boss@example.com']), rule('b', ['changeFolder ann-Bills'])];
  expect(await process(rules, [message('m1')])).toEqual([
    'forward m1 to boss@example.com',
    't1 Bills',
  ]);
  // Each odd read fails and is repeated: once for where the new message lies now, and once for the
  // threads of each of the two rules.
  expect(warn).toHaveBeenCalledTimes(3);
  expect(reasons()).toEqual([]);
});

it('does to each conversation what has not been done yet, and to all at once', async () => {
  const rules = [rule('a', ['markAsRead', 'star'])];
  const read = message('m1', { threadId: 't2' });
  expect(await process(rules, [read])).toEqual([]);
  expect(await process(rules, [read, message('m2')])).toEqual(['t1 read', 't1 starred']);
  done = [];
  expect(await process([rule('a', ['moveToTrash'])], [read, message('m2')])).toEqual([
    't2,t1 trash',
  ]);
  expect(reasons()).toEqual([]);
});

it.each([
  [['moveToLabel gmail-Bills'], ['t3 +Bills -inbox -Club']],
  [['moveToLabel inbox'], ['t3 +inbox -Club']],
  [
    ['applyLabel gmail-Bills', 'archive'],
    ['t3 +Bills', 't3 -inbox'],
  ],
  [['moveToTrash'], ['t3 trash']],
])('changes labels by %j', async (texts, expected) => {
  // Set directly, since these rules belong to the other account.
  bed.MailRulesStore._replaceRulesForAccount('gmail', [
    { id: 'g', conditionMode: 'all', accountId: 'gmail', ...rule('g', texts), disabled: false },
  ]);
  const news = message('m1', { accountId: 'gmail', threadId: 't3' });
  await bed.MailRulesProcessor.processMessages([news]);
  expect(done).toEqual(expected);
  bed.MailRulesStore._replaceRulesForAccount('gmail', []);
});

it.each([
  [['star', 'changeFolder'], [], 'Error: A folder is required.'],
  [['star', 'applyLabel ann-Bills'], [], 'Error: The label could not be found.'],
  [['explode', 'forward b@example.com'], [], 'Error: explode is not a supported action.'],
  [['markAsImportant', 'forward b@example.com'], ['forward m1 to b@example.com'], 'important'],
])('switches a rule off that cannot do %j', async (texts, expected, reason) => {
  // The star is not set although it comes first: tasks are queued only if no action has failed. An
  // unknown action throws at once, before the forward after it; "markAsImportant" hands back its
  // error, so the forward has left by then.
  expect(await process([rule('a', texts)], [message('m1')])).toEqual(expected);
  expect(reasons()).toEqual([expect.stringContaining(reason)]);
});

it('matches expressions also when the worker for them could not be loaded at first', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const { Worker } = globalThis;
  // A fresh copy of the matcher, which has no worker yet and has to load one.
  vi.resetModules();
  const { matchExpression } = await import('./expression-matcher');
  // A plain function, as an arrow function cannot be called with `new`. The worker it returns
  // takes the place of the new object.
  const load = vi.fn(function (this: object) {
    if (load.mock.calls.length === 1) throw new Error('Out of memory');
    return new Worker('expression-worker.js');
  });
  vi.stubGlobal('Worker', load);
  expect(await matchExpression('^a', [['a'], ['b']])).toEqual([true, false]);
  vi.stubGlobal('Worker', Worker);
  expect(warn).toHaveBeenCalledOnce();
});

it('switches a rule off whose expression fails, and asks it no more', async () => {
  const matches = (value: string) => ({
    conditions: [{ templateKey: 'subject', comparatorKey: 'matchesExpression', value }],
  });
  bed.setRules(
    rule('broken', ['star'], matches('(')),
    rule('endless', ['star'], matches('^(a+)+$')),
    rule('sound', ['markAsRead'], matches('^a')),
  );
  const givenUp = vi.spyOn(Worker.prototype, 'terminate');
  // Forty letters and a "!" that spoils the match at the very end: `^(a+)+$` then tries every way
  // to split the letters into groups, and their number doubles with each letter.
  const news = Array.from({ length: 5 }, (_, index) =>
    message(`m${index}`, { subject: `${'a'.repeat(40)}!` }),
  );
  // All five calls are made before the first one gets its turn, which then takes all the waiting
  // messages at once. They share a conversation, so "sound" leads to a single task.
  await Promise.all(news.map(one => bed.MailRulesProcessor.processMessages([one])));
  expect(givenUp).toHaveBeenCalledTimes(3);
  expect(done).toEqual(['t1 read']);
  expect(reasons()).toEqual([
    expect.stringContaining('broken: SyntaxError: '),
    'endless: Error: The expression takes too long.',
  ]);
});
