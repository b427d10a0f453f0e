import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { Thread } from '../../../src/flux/models/thread';
import { activate } from './open-thread-from-web';

const program = vi.hoisted(() => ({
  database: undefined as unknown as ModelDatabase,
  followLink: (_event: unknown, _link: string) => {},
  popoutThread: vi.fn(),
}));

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/attributes/matcher')),
  ...(await import('../../../src/flux/models/thread')),
  ...(await import('../../../src/intl')),
  Actions: { popoutThread: program.popoutThread },
  MailboxPerspective: { forThread: ({ id }: Thread) => `mailbox of ${id}` },
  DatabaseStore: {
    findBy: (...query: Parameters<ModelDatabase['findAll']>) =>
      program.database.findAll(...query).one(),
  },
  Platform: {
    ipcBridge: {
      on: (_channel: string, listener: typeof program.followLink) =>
        (program.followLink = listener),
    },
  },
}));

const environment = { reportError: vi.fn(), showErrorDialog: vi.fn(), show() {}, focus() {} };

/** In seconds. */
const FIRST = 1_700_000_000;
const SENT = FIRST + 10_000;
const RECEIVED = FIRST + 20_000;

beforeAll(() => {
  vi.stubGlobal('AppEnv', environment);
  program.database = new ModelDatabase();
  const conversation = (id: string, received: number) =>
    new Thread({
      ...{ id, accountId: 'ann', subject: 'Tea & cake', folders: [], labels: [] },
      firstMessageTimestamp: new Date(FIRST * 1000),
      lastMessageSentTimestamp: new Date(SENT * 1000),
      lastMessageReceivedTimestamp: new Date(received * 1000),
    });
  program.database.persist(conversation('older', RECEIVED - 500), conversation('newer', RECEIVED));
  activate();
});
beforeEach(() => vi.clearAllMocks());
afterAll(() => program.database.close());

it.each([
  [`date=${FIRST + 59}`, 'newer'],
  [`date=${FIRST - 60}`, null],
  [`date=${FIRST}&lastDate=1`, 'newer'],
  [`date=1&lastDate=${SENT}`, null],
  [`lastDate=${SENT}`, 'newer'],
  [`lastDate=${RECEIVED - 500}`, 'older'],
  ['', null],
])('finds the conversation of a link with "%s"', async (times, id) => {
  program.followLink(null, `quenby://thread?subject=Tea+%26%20cake&${times}`);
  if (id) {
    await vi.waitFor(() => expect(program.popoutThread).toHaveBeenCalled());
    expect(program.popoutThread.mock.calls).toEqual([
      [expect.objectContaining({ id }), `mailbox of ${id}`],
    ]);
    return;
  }
  await vi.waitFor(() => expect(environment.showErrorDialog).toHaveBeenCalled());
  expect(environment.showErrorDialog).toHaveBeenCalledWith(
    'The thread Tea & cake does not exist in your mailbox!',
  );
  expect(program.popoutThread).not.toHaveBeenCalled();
});
