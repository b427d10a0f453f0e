// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { SendLaterStatus } from './send-later-status';

const state = vi.hoisted(() => ({ isOnline: true, tasks: [] as object[] }));
const queueTask = vi.hoisted(() => vi.fn());
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/drovan/error-strings')),
  Actions: { queueTask },
  AccountStore: { accountForId: () => ({ settings: { imap_host: 'imap.example.org' } }) },
  OnlineStatusStore: { isAccountOnline: () => state.isOnline },
  SendDraftTask: Object,
  SendSchedules: await import('../../../src/flux/models/send-schedule'),
  SyncbackMetadataTask: { forSaving: ({ value }: { value: object }) => value },
  TaskQueue: { findTasks: () => state.tasks },
}));
vi.mock('quenby-component-kit', () => ({
  RetinaImg: Object.assign(() => null, { Mode: {} }),
  pressable: (onClick: () => void) => ({ onClick }),
  useStores: (_stores: unknown, read: () => unknown) => read(),
  useWrittenDates() {},
}));
afterEach(removeRendered);

it.each([
  [{ isOnline: true, tasks: [{}] }, { expiration: new Date() }, 'Sending now...'],
  // Its schedule has ended as it left the window.
  [{ isOnline: false, tasks: [{}] }, null, 'Still trying to reach imap.example.org…'],
  [{ isOnline: false, tasks: [] }, null, ''],
  [{ isOnline: false, tasks: [] }, { expiration: new Date() }, 'Waiting for a connection...'],
])('with %j and the schedule %j says %j', (now, schedule, text) => {
  Object.assign(state, now);
  const draft = { metadataForPluginId: () => schedule } as never;
  expect(render(<SendLaterStatus draft={draft} />).container.textContent).toBe(text);
});

it('says in words why a message stays', () => {
  Object.assign(state, { isOnline: true, tasks: [] });
  const schedule = { expiration: null, sendFailed: true, error: 'ErrorDraftGone' };
  const draft = { metadataForPluginId: () => schedule } as never;
  const { container } = render(<SendLaterStatus draft={draft} />);
  expect(container.querySelector<HTMLElement>('.failed')!.title).toBe(
    'Its draft was deleted or replaced on another device.',
  );
});

it.each([
  ['ends a schedule', {}, { expiration: null }],
  [
    'takes back what has just been sent',
    { isUndoSend: true },
    { expiration: null, isUndoSend: true },
  ],
])('%s', (_what, schedule, value) => {
  Object.assign(state, { isOnline: true, tasks: [] });
  const draft = { metadataForPluginId: () => ({ expiration: new Date(), ...schedule }) } as never;
  const { container } = render(<SendLaterStatus draft={draft} />);
  container.querySelector<HTMLElement>('.cancel')!.click();
  expect(queueTask).toHaveBeenLastCalledWith(value);
});
