import { beforeEach, expect, it, vi } from 'vitest';
import { handleMetadataExpiration } from './metadata-expiration';

const { sent, queued, state } = vi.hoisted(() => ({
  sent: [] as unknown[],
  queued: [] as any[],
  state: {
    ...{ isBrowser: false, isDeleted: false, schedule: null as object | null },
    pause: Promise.resolve(),
  },
}));

vi.mock('quenby-exports', async () => ({
  Actions: {
    queueTask: (task: object) => queued.push(task),
    sendDraft: (...options: unknown[]) => sent.push(options),
  },
  DraftStore: {
    whenLeftAlone: () => state.pause,
    sessionForClientId: async () => ({
      draft: () => (state.isDeleted ? null : { metadataForPluginId: () => state.schedule }),
    }),
  },
  Platform: { isBrowser: () => state.isBrowser },
  SendActionsStore: {
    DefaultSendAction: { configKey: 'send' },
    sendActionForKey: (configKey: string) =>
      configKey === 'send-and-archive' ? { configKey } : undefined,
  },
  SendSchedules: await import('../../../src/flux/models/send-schedule'),
  SyncbackMetadataTask: { forSaving: (task: object) => task },
}));

beforeEach(() => {
  sent.length = queued.length = 0;
  Object.assign(state, { isBrowser: false, isDeleted: false });
});

const past = new Date(Date.now() - 1000);
const future = new Date(Date.now() + 60_000);

async function pass(
  schedule: object | null,
  { draft = true, type = 'metadata-expiration', now = schedule } = {},
) {
  state.schedule = now;
  const message = { draft, headerMessageId: 'd', metadataForPluginId: () => schedule };
  handleMetadataExpiration({ type, objectClass: 'Message', objects: [message] } as never);
  await new Promise(resolve => setTimeout(resolve));
}

it.each([
  ['that is due', { expiration: past }, 'send'],
  ['with its own way', { expiration: past, actionKey: 'send-and-archive' }, 'send-and-archive'],
  ['whose way is gone', { expiration: past, actionKey: 'by-pigeon' }, 'send'],
  ['that was taken back', { expiration: null, isUndoSend: true }, null],
  ['that is not due yet', { expiration: future }, null],
  ['that a server sends', { expiration: past, serverScheduled: true }, null],
  ['that another device sends', { expiration: past, setBy: 'a1b2c3d4' }, null],
  ['without a schedule', null, null],
])('deals with a draft %s', async (_, schedule, actionKey) => {
  await pass(schedule);
  expect(sent).toEqual(actionKey ? [['d', { actionKey, delay: 0 }]] : []);
});

it('sends nothing that is gone or has left, nor from a page that may be closed', async () => {
  state.isDeleted = true;
  await pass({ expiration: past });
  state.isDeleted = false;
  await pass({ expiration: past }, { type: 'persist' });
  // Taken back while its session was loaded.
  await pass({ expiration: past }, { now: { expiration: null } });
  await pass({ expiration: past }, { draft: false });
  expect(queued).toMatchObject([{ pluginId: 'send-later', value: { expiration: null } }]);
  state.isBrowser = true;
  await pass({ expiration: past });
  expect(sent).toEqual([]);
});

it('lets the person come to a pause', async () => {
  let pause = () => {};
  state.pause = new Promise(resolve => (pause = resolve));
  await pass({ expiration: past });
  expect(sent).toEqual([]);
  pause();
  await vi.waitFor(() => expect(sent).toHaveLength(1));
});
