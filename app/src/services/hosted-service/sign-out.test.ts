import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { DraftBed } from '../../../../testing/draft-bed';
import { ModelDatabase } from '../../../../testing/model-database';
import { replicaIn } from '../../../../testing/replica-in-process';
import type { Message } from '../../flux/models/message';

/** Lets the service answer, and files be read, for which a test has them wait. */
let goOn = () => {};
let slow = Promise.resolve();
vi.mock('../../platform/http-client', () => ({
  fetchFromAnywhere: async (url: string, { body = '' }: { body?: string }) => {
    if (/SendDraftTask|Lunch with Ben/.test(body)) await slow;
    // What the page asks for after that is refused. It must not load again before the mail is deleted.
    if (url.endsWith('/logout')) await (await import('./ask-service')).askService('/mail');
    return new Response('{}', { status: url.endsWith('/mail') ? 401 : 200 });
  },
}));

let bed: DraftBed;
let database: ModelDatabase;
let signOut: typeof import('./sign-out').signOut;
let attach: typeof import('../../flux/stores/attachments/draft-files').attach;
const ask = vi.fn(() => false);
const reload = vi.fn();

beforeAll(async () => {
  bed = await DraftBed.open();
  database = new ModelDatabase(bed.page.folder);
  const { DatabaseStore } = bed.modules;
  DatabaseStore._webDb = replicaIn(database);
  const { hub, installHub } = await import('../../global/hub');
  installHub({ ...hub(), DatabaseStore });
  Object.assign(AppEnv, { bootComplete: true });
  vi.stubGlobal('Event', window.Event);
  vi.stubGlobal('sessionStorage', window.sessionStorage);
  vi.stubGlobal('confirm', ask);
  vi.stubGlobal('location', { reload });
  ({ attach } = await import('../../flux/stores/attachments/draft-files'));
  (await import('../replica/task-bridge')).startBrowserTaskBridge();
  ({ signOut } = await import('./sign-out'));
});
beforeEach(async () => {
  ask.mockClear();
  reload.mockClear();
  const identity = {
    id: 'ann',
    token: 'secret',
    emailAddress: 'ann@example.org',
    firstName: '',
    lastName: '',
  };
  const { beginPageFor, storeIdentity } = await import('./stored-identity');
  storeIdentity(identity);
  beginPageFor(identity);
  slow = new Promise(resolve => (goOn = resolve));
});
afterAll(async () => {
  database.close();
  await bed.close();
});

async function begin(): Promise<Message> {
  const { Actions, DraftFactory, DraftStore, SyncbackDraftTask } = bed.modules;
  const draft = await DraftFactory.createDraft({ subject: 'Lunch', body: 'Hi', pristine: false });
  Actions.queueTask(new SyncbackDraftTask({ draft }));
  DraftStore._createSession(draft.headerMessageId, draft);
  return draft;
}

it.each<[string, (draft: Message) => unknown]>([
  [
    'an address that is being typed',
    async ({ headerMessageId }) => {
      const session = await bed.modules.DraftStore.sessionForClientId(headerMessageId);
      session.finishInput = async () => {
        session.finishInput = undefined;
        await new Promise(resolve => setTimeout(resolve, 300));
        session.changes.add({ subject: 'Lunch with Ben' });
      };
    },
  ],
  [
    'a file that is being attached',
    ({ headerMessageId }) =>
      void attach(
        { headerMessageId, source: 'menu.txt' },
        filename => ({ filename, size: 1 }),
        () => slow,
      ),
  ],
  [
    'a message of which the service does not know that it is to be sent',
    draft => bed.modules.Actions.queueTask(new bed.modules.SendDraftTask({ draft })),
  ],
])('asks before it signs out with %s, and not once that has arrived', async (_what, write) => {
  await write(await begin());
  await signOut();
  expect(ask).toHaveBeenCalledOnce();
  expect(reload).not.toHaveBeenCalled();
  goOn();
  await signOut();
  expect(ask).toHaveBeenCalledOnce();
  expect(reload).toHaveBeenCalledOnce();
});

it.each([
  ['secret', null],
  ['of somebody else', 'ann@example.org'],
])('ends a sign-out (%s) whose page was closed too early', async (token, stays) => {
  const { finishSignOut, isSignOutUnfinished } = await import('./sign-out');
  const { storedIdentity } = await import('./stored-identity');
  const signingOut = { token, replica: 'mailbox-1' };
  localStorage.setItem('quenby.signingOut', JSON.stringify(signingOut));
  const useReplica = vi.fn();
  await finishSignOut(useReplica);
  expect(useReplica).toHaveBeenCalledWith('mailbox-1');
  expect(storedIdentity()?.emailAddress ?? null).toBe(stays);
  expect(isSignOutUnfinished()).toBe(false);
});
