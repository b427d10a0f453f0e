import { beforeEach, expect, it, vi } from 'vitest';
import { Message } from '../../../src/flux/models/message';
import { scheduleDraft, unscheduleDraft } from './schedule-draft';

const { state } = vi.hoisted(() => ({
  state: { isBrowser: false, copy: null as object | null, answer: 0, queued: [] as any[] },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/flux/tasks/syncback-metadata-task')),
  Actions: { queueTask: (task: object) => state.queued.push(task) },
  Platform: {
    isBrowser: () => state.isBrowser,
    dialogBridge: { showMessageBox: async () => ({ response: state.answer }) },
  },
  SendSchedules: await import('../../../src/flux/models/send-schedule'),
  Tracking: {
    OPEN_TRACKING_ID: 'open-tracking',
    LINK_TRACKING_ID: 'link-tracking',
    draftHasTracking: (draft: Message) => draft.metadataForPluginId('open-tracking') !== null,
    renderTrackedCopy: async () => state.copy,
  },
}));

const AT = new Date(Date.UTC(2030, 0, 1, 9));
const SECONDS = AT.getTime() / 1000;

let draft: Message;
const saved = vi.fn();
const session = {
  draft: () => draft,
  ensureCorrectAccount: vi.fn(),
  changes: {
    add: (changes: object) => Object.assign(draft, changes),
    addPluginMetadata: (id: string, value: object) => draft.directlyAttachMetadata(id, value),
    commit: async () => saved(valueOf('send-later')),
  },
} as never;
const valueOf = (pluginId: string) => draft.metadataObjectForPluginId(pluginId)?.value;

beforeEach(() => {
  draft = new Message({ id: 'd', draft: true, pristine: true });
  saved.mockClear();
  Object.assign(state, { isBrowser: false, copy: null, answer: 0, queued: [] });
});

it('saves an untouched draft with its time, and without it again', async () => {
  expect(await scheduleDraft(session, AT)).toBe(true);
  await unscheduleDraft(session);
  expect(saved.mock.calls).toEqual([[{ expiration: SECONDS }], [{ expiration: null }]]);
  expect([draft.pristine, state.queued]).toEqual([false, []]);
});

it('hands the schedule of a browser to the service, with a text for each reader', async () => {
  const [tracked, marks] = [{ template: 'For you' }, { tracking_token: 't' }];
  Object.assign(state, {
    isBrowser: true,
    copy: { tracked, metadata: { 'open-tracking': marks } },
  });
  draft.directlyAttachMetadata('open-tracking', { open_count: 0 });
  await scheduleDraft(session, AT);
  await unscheduleDraft(session);
  const schedule = { expiration: SECONDS, serverScheduled: true };
  expect(saved.mock.calls).toEqual([[schedule], [{ expiration: null }]]);
  expect(state.queued.map(({ value }) => value)).toEqual([
    { ...schedule, tracked },
    { expiration: null },
  ]);
  expect(valueOf('open-tracking')).toEqual(marks);
});

it.each([
  [0, true, {}],
  [1, false, { open_count: 0 }],
])('asks before it gives up tracking: answer %i', async (answer, isScheduled, marks) => {
  Object.assign(state, { isBrowser: true, answer });
  draft.directlyAttachMetadata('open-tracking', { open_count: 0 });
  expect(await scheduleDraft(session, AT)).toBe(isScheduled);
  expect([valueOf('open-tracking'), saved.mock.calls.length]).toEqual([marks, Number(isScheduled)]);
});
