import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Folder } from '../../../src/flux/models/folder';
import { Thread } from '../../../src/flux/models/thread';
import { PLUGIN_ID, updateReminderMetadata } from './reminder-metadata';
import { SendRemindersStore } from './send-reminders-store';

const { hub } = vi.hoisted(() => ({
  hub: {
    queued: [] as any[],
    focused: null as any,
    messages: [] as object[],
    tellDatabase: (_record: object) => {},
    tellFocus: () => {},
  },
}));
vi.mock('quenby-store', () => import('../../../src/global/quenby-store'));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/tasks/syncback-metadata-task')),
  Actions: { queueTask: (task: object) => hub.queued.push(task) },
  DatabaseStore: {
    listen: (tell: any, store: object) => ((hub.tellDatabase = tell.bind(store)), () => {}),
    findAll: async () => hub.messages,
  },
  FocusedContentStore: {
    listen: (tell: any, store: object) => ((hub.tellFocus = tell.bind(store)), () => {}),
    focused: () => hub.focused,
  },
  DraftFactory: {
    createDraftForResurfacing: async ({ id }: Thread, answered: string) => `${id} to ${answered}`,
  },
  Message: {},
  claimMoments: async (_accountId: string, threads: readonly Thread[]) => threads,
  SendDraftTask: { forSending: (draft: string, options: object) => ({ draft, ...options }) },
}));

const isMainWindow = vi.fn(() => true);
const RECEIVED = 1_700_000_000;
const secondsFromNow = (seconds: number) => Math.floor(Date.now() / 1000) + seconds;

function thread(value: Record<string, unknown>, received = RECEIVED): Thread {
  const lastMessageReceivedTimestamp = new Date(received * 1000);
  const made = new Thread({ id: 't', accountId: 'ann', lastMessageReceivedTimestamp });
  made.directlyAttachMetadata(PLUGIN_ID, null);
  made.metadataObjectForPluginId(PLUGIN_ID)!.value = value;
  return made;
}
const pending = (expiration: number, lastReplyTimestamp = RECEIVED) => ({
  ...{ expiration, shouldNotify: false, sentHeaderMessageId: 'm@x', lastReplyTimestamp },
});
/** Of the conversation, so many seconds after all that was there when the letter left. */
const message = (seconds: number, values: object = {}) => ({
  ...{ date: new Date((RECEIVED + seconds) * 1000), isFromMe: () => false },
  ...values,
});
async function change(type: string, ...objects: Thread[]): Promise<unknown[]> {
  hub.tellDatabase({ type, objectClass: 'Thread', objects });
  await new Promise(resolve => setTimeout(resolve));
  return hub.queued.splice(0).map(({ value, draft }) => value ?? draft);
}

beforeEach(() => {
  vi.stubGlobal('AppEnv', { isMainWindow, reportError: vi.fn() });
  isMainWindow.mockReturnValue(true);
  Object.assign(hub, { queued: [], focused: null, messages: [message(1)] });
  SendRemindersStore.activate();
});
afterEach(() => SendRemindersStore.deactivate());

it('reminds once, and marks the conversation before the message goes', async () => {
  const due = secondsFromNow(-1);
  const marked = { ...pending(due), expiration: null, shouldNotify: true };
  expect(await change('metadata-expiration', thread(pending(due)))).toEqual([marked, 't to m@x']);
  // Another package's time has passed, while the mark is still on its way.
  expect(await change('metadata-expiration', thread(pending(due)))).toEqual([]);
  expect(await change('persist', thread(marked, RECEIVED + 5))).toEqual([]);
});

it.each([
  ['a mere change', 'persist', thread(pending(secondsFromNow(-1))), []],
  ['another time', 'metadata-expiration', thread(pending(secondsFromNow(60))), []],
  ['an answer', 'persist', thread(pending(secondsFromNow(60)), RECEIVED + 1), [{}]],
  ['an answer in time', 'metadata-expiration', thread(pending(1), RECEIVED + 1), [{}]],
  ['a mailbox read anew', 'persist', thread(pending(secondsFromNow(60)), 0), []],
  ['a value without a start', 'persist', thread({ expiration: secondsFromNow(60) }, 0), [{}]],
])('does what is right after %s', async (_, type, changed, expected) => {
  expect(await change(type, changed)).toEqual(expected);
});

it('takes no letter from an alias of another device for the answer to it', async () => {
  hub.messages = [message(0), message(7, { headerMessageId: 'm@x' })];
  const due = secondsFromNow(-90);
  expect(await change('persist', thread(pending(due), RECEIVED + 7))).toEqual([]);
  expect(await change('metadata-expiration', thread(pending(due), RECEIVED + 7))).toHaveLength(2);
  hub.messages.push(message(8));
  expect(await change('persist', thread(pending(due - 1), RECEIVED + 8))).toEqual([{}]);
});

it.each([
  ['a notice that somebody is away', { isAutomatic: true }],
  ['what the person has added', { isFromMe: () => true }],
  ['spam', { folder: { role: 'spam' } }],
])('goes on waiting after %s', async (_, values) => {
  hub.messages = [message(5, values)];
  const changed = thread(pending(secondsFromNow(60)), RECEIVED + 5);
  expect(await change('persist', changed)).toEqual([]);
  hub.messages.push(message(9));
  expect(await change('persist', changed)).toEqual([{}]);
});

it('does not remind of what lies in the trash', async () => {
  const lyingIn = (...roles: string[]) =>
    Object.assign(thread(pending(secondsFromNow(-60 * roles.length))), {
      folders: roles.map(role => new Folder({ role })),
    });
  expect(await change('persist', lyingIn('trash'))).toEqual([]);
  expect(await change('metadata-expiration', lyingIn('trash'))).toEqual([{}]);
  expect(await change('metadata-expiration', lyingIn('trash', 'sent'))).toHaveLength(2);
});

it('leaves it to the main window', async () => {
  isMainWindow.mockReturnValue(false);
  expect(await change('metadata-expiration', thread(pending(1)))).toEqual([]);
});

it('forgets the reminder when the person has seen it and moves on', () => {
  const focus = (next: Thread | null) => {
    hub.focused = next;
    hub.tellFocus();
    return hub.queued.length;
  };
  expect(focus(thread(pending(secondsFromNow(9))))).toBe(0);
  // It becomes due while it is open.
  expect(focus(thread({ shouldNotify: true }))).toBe(0);
  expect(focus(null)).toBe(1);
  expect(hub.queued[0]).toMatchObject({ modelId: 't', pluginId: PLUGIN_ID, value: {} });
});

it.each([
  [{ expiration: 5 }, '"expiration" should always be absent or a date. Received 5'],
  [{ lastReplyTimestamp: Date.now() }, '"lastReplyTimestamp" should always be a unix timestamp'],
  [{ a: 1, b: 2 }, 'Unexpected keys in metadata: a,b'],
])('refuses %j', async (value, message) => {
  await expect(updateReminderMetadata(thread({}), value as never)).rejects.toThrow(message);
  expect(hub.queued).toEqual([]);
});
