/*
 * Drives the mail rules store through actions, saved text and arriving messages, then looks at its
 * rules, at what is stored and at the calls to the rule processor. A test opens a bed of its own
 * with the storage and window type it needs, which must be given at opening because the store
 * reads them while it is constructed. The bed is kept in a shared variable and closed after each
 * test.
 */
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { openRulesBed, type RulesBed } from '../../../../testing/rules-bed';

let bed: RulesBed;
afterEach(() => bed.close());
afterAll(removePagePrograms);

const names = () => bed.MailRulesStore.rules().map(({ name }) => name);
const saved = () => JSON.parse(localStorage.getItem('MailRules-V2') ?? 'null');
/**
 * The rule of the other account lies between the two of ann, so a move within ann that pushed it
 * aside would show.
 */
const RULES = ['A1', 'B', 'A2'].map(name => ({
  ...{ id: name, name, accountId: name === 'B' ? 'gmail' : 'ann', disabled: false },
}));

it('keeps the order of each account for itself', async () => {
  bed = await openRulesBed({ saved: { 'MailRules-V2': JSON.stringify(RULES) } });
  const { Actions, MailRulesStore } = bed;
  // Without A2, ann has [A1], and inserting at 0 gives [A2, A1]. These fill ann's places in the
  // list, the first and the third, while B stays second.
  Actions.reorderMailRule('A2', 0);
  expect(names()).toEqual(['A2', 'B', 'A1']);
  Actions.addMailRule({ accountId: 'ann' });
  expect(MailRulesStore.rules().at(-1)).toEqual({
    id: expect.stringMatching(/^local-[0-9a-f]{8}-[0-9a-f]{4}$/),
    name: 'Untitled Rule',
    conditionMode: 'all',
    conditions: [{ templateKey: 'from', comparatorKey: 'contains' }],
    actions: [{ templateKey: 'markAsRead' }],
    disabled: false,
    accountId: 'ann',
  });
  expect(() => Actions.addMailRule({})).toThrow('you must provide an account id');
  Actions.deleteMailRule('A1');
  MailRulesStore._replaceRulesForAccount('ann', []);
  expect(names()).toEqual(['B']);
});

it('saves a burst of changes once, and what is left when the window closes', async () => {
  // The store parses the broken text while the bed opens, so the warning has to be silenced before
  // that.
  vi.spyOn(console, 'warn').mockReturnValueOnce();
  bed = await openRulesBed({ saved: { 'MailRules-V2': 'broken' } });
  const { Actions, MailRulesStore, page } = bed;
  expect(names()).toEqual([]);
  // The spy comes after the opening, so the start time that the store notes there is not counted
  // as a write.
  const write = vi.spyOn(Object.getPrototypeOf(localStorage), 'setItem');
  Actions.addMailRule({ accountId: 'ann', name: 'One' });
  Actions.updateMailRule(MailRulesStore.rules()[0]!.id, { name: 'Two' });
  await eventually(() => expect(saved()).toMatchObject([{ name: 'Two' }]));
  Actions.addMailRule({ accountId: 'ann', name: 'Three' });
  // The delay before a save has not passed yet, so Three is stored by the unload callback. That is
  // the second write; One and Two shared the first.
  for (const callback of page.readyToUnload) callback();
  expect(saved()).toHaveLength(2);
  expect(write).toHaveBeenCalledTimes(2);
});

it('remembers why a rule was switched off first', async () => {
  bed = await openRulesBed({ saved: { 'MailRules-V2': JSON.stringify(RULES) } });
  const { Actions, MailRulesStore } = bed;
  Actions.disableMailRule('B', 'first');
  Actions.disableMailRule('B', 'second');
  expect(MailRulesStore.disabledRules()).toMatchObject([{ id: 'B', disabledReason: 'first' }]);
  expect(MailRulesStore.disabledRules('ann')).toEqual([]);
});

it('follows the main window in all others, and leaves the mail to it', async () => {
  bed = await openRulesBed({ windowType: 'thread-popout' });
  const { Message, MailRulesProcessor } = bed;
  const process = vi.spyOn(MailRulesProcessor, 'processMessages');
  localStorage.setItem('MailRules-V2', JSON.stringify(RULES));
  // A browser tells other windows of a change in storage, not the one that made it, so the event
  // is sent by hand.
  window.dispatchEvent(Object.assign(new Event('storage'), { key: 'MailRules-V2' }));
  expect(names()).toEqual(['A1', 'B', 'A2']);
  bed.arrive(new Message({ id: 'm', date: new Date(Date.now() + 1000) }));
  expect(process).not.toHaveBeenCalled();
});

it.each([
  ['the first start', -3600],
  ['this one, when the clock was ahead at the first', 3600],
])('sorts mail that is newer than %s', async (_which, firstStart) => {
  const now = Math.floor(Date.now() / 1000);
  const since = (now + firstStart) * 1000;
  bed = await openRulesBed({ saved: { 'MailRules-Auto-Since': String(since) } });
  const { Message, MailRulesProcessor } = bed;
  const process = vi.spyOn(MailRulesProcessor, 'processMessages').mockResolvedValue();
  // The store counts from the noted time, or from its own opening if that time is still ahead.
  // 'old' lies exactly on this start and so is not later than it; 'new' is a minute past it.
  const start = Math.min(since, now * 1000);
  const message = (id: string, seconds: number, more = {}) =>
    new Message({ id, date: new Date(start + seconds * 60_000), ...more });
  bed.arrive(message('old', 0), message('new', 1), message('draft', 1, { draft: true }));
  bed.mail.persist(message('known', 1));
  const sorted = () => process.mock.calls.map(([messages]) => messages.map(({ id }) => id));
  await vi.waitFor(() => expect(sorted()).toEqual([['new']]));
});

// The last column is the expected hasMoved: true for mail that is read, lies outside the inbox and
// has no rule that could have put it there.
it.each([
  ['Bills', false, [], true],
  ['Bills', true, [], false], // a filter has brought it there
  ['Bills', false, ['markAsRead', 'changeFolder'], false], // perhaps by these on another computer
  ['inbox', false, [], false],
])(
  'leaves where it is what somebody has filed elsewhere: %s %s %j',
  async (path, unread, keys, stays) => {
    bed = await openRulesBed();
    const process = vi.spyOn(bed.MailRulesProcessor, 'processMessages').mockResolvedValue();
    // Also the id of the Bills folder below, so the changeFolder rule aims at where the message
    // already lies.
    const value = 'ann-Bills';
    bed.setRules({ name: 'a', actions: keys.map(templateKey => ({ templateKey, value })) });
    const folder = new bed.Folder({ id: `ann-${path}`, path, role: path === 'inbox' ? path : '' });
    const date = new Date(Date.now() + 1000);
    bed.arrive(new bed.Message({ id: 'm', accountId: 'ann', date, folder, unread }));
    await vi.waitFor(() => expect(process.mock.lastCall?.[1]).toEqual({ hasMoved: stays }));
  },
);

it('moves mail into a folder also when that has another name', async () => {
  bed = await openRulesBed();
  const { DatabaseStore } = await import('./database-store');
  const { DatabaseChangeRecord } = await import('./database-change-record');
  bed.setRules({ name: 'a', actions: [{ templateKey: 'changeFolder', value: 'ann-Bills' }] });
  const renamed = new bed.Folder({ id: 'ann-Invoices', accountId: 'ann', path: 'Invoices' });
  // The record gives the folder's earlier id in "was", by which the rule's value is found and
  // replaced.
  const modelJSONs = [{ ...renamed.toJSON(), was: 'ann-Bills' }];
  DatabaseStore.trigger(
    DatabaseChangeRecord.fromDelta({ type: 'persist', modelClass: 'Folder', modelJSONs }),
  );
  expect(bed.MailRulesStore.rules()[0]!.actions[0]!.value).toBe('ann-Invoices');
});

it('applies the rules to the whole inbox, each conversation once', async () => {
  bed = await openRulesBed();
  const { Actions, Folder, MailRulesProcessor, MailRulesStore, Message, Thread } = bed;
  const folders = [new Folder({ id: 'ann-inbox', path: 'inbox', role: 'inbox' })];
  const ids = Array.from({ length: 120 }, (_, index) => `t${index}`);
  bed.mail.persist(
    ...ids.map((id, index) => {
      // More conversations share a second than a batch can hold.
      const received = new Date(1_800_000_000_000 + (index < 70 ? 0 : index * 1000));
      const times = { lastMessageReceivedTimestamp: received, firstMessageTimestamp: received };
      return new Thread({ id, accountId: 'ann', folders, labels: [], inAllMail: true, ...times });
    }),
  );
  bed.mail.persist(
    ...ids.map(id => new Message({ id: `m-${id}`, threadId: id, accountId: 'ann' })),
  );
  const process = vi.spyOn(MailRulesProcessor, 'processMessages').mockResolvedValue();
  const counts: (number | undefined)[] = [];
  MailRulesStore.listen(() => counts.push(MailRulesStore.reprocessState().get('ann')?.count));

  Actions.startReprocessingMailRules('ann');
  // The count starts at 1 and grows by batches of 50, 50 and 20. It ends as undefined because a
  // finished run leaves the map before listeners are told.
  await eventually(() => expect(counts).toEqual([1, 51, 101, 121, undefined]));
  const done = process.mock.calls.flatMap(([messages]) => messages.map(({ threadId }) => threadId));
  // Sorted, as the order does not matter here, but a conversation that was skipped or done twice
  // would show.
  expect(done.toSorted()).toEqual(ids.toSorted());

  // Nothing is awaited from here on, so the new run cannot finish by itself between the checks.
  Actions.startReprocessingMailRules('ann');
  Actions.disableMailRule('gone', 'no such rule');
  Actions.addMailRule({ accountId: 'gmail', id: 'other' });
  expect(MailRulesStore.reprocessState().size).toBe(1);
  // This rule belongs to gmail and the run to ann, yet the run ends, since disabling a rule stops
  // the runs of all accounts.
  Actions.disableMailRule('other', 'it fails');
  expect(MailRulesStore.reprocessState().size).toBe(0);
});
