// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { SendLaterStatus } from './send-later-status';

const state = vi.hoisted(() => ({ isOnline: true, tasks: [] as object[] }));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  AccountStore: { accountForId: () => ({ settings: { imap_host: 'imap.example.org' } }) },
  OnlineStatusStore: { isAccountOnline: () => state.isOnline },
  SendDraftTask: Object,
  TaskQueue: { findTasks: () => state.tasks },
}));
vi.mock('quenby-component-kit', () => ({
  RetinaImg: Object.assign(() => null, { Mode: {} }),
  pressable: () => ({}),
  useStores: (_stores: unknown, read: () => unknown) => read(),
}));
afterEach(removeRendered);

it.each([
  [{ isOnline: true, tasks: [{}] }, { expiration: new Date() }, 'Sending now...'],
  // Its schedule has ended as it left the window.
  [{ isOnline: false, tasks: [{}] }, null, 'Still trying to reach imap.example.org…'],
  [{ isOnline: false, tasks: [] }, null, ''],
])('with %j and the schedule %j says %j', (now, schedule, text) => {
  Object.assign(state, now);
  const draft = { metadataForPluginId: () => schedule } as never;
  expect(render(<SendLaterStatus draft={draft} />).container.textContent).toBe(text);
});
