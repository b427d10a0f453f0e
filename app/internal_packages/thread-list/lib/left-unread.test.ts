import { expect, it, vi } from 'vitest';
import { announcement } from '../../../src/flux/announcement';
import { Thread } from '../../../src/flux/models/thread';
import { ChangeUnreadTask } from '../../../src/flux/tasks/change-unread-task';
import type { Task } from '../../../src/flux/tasks/task';
import { messageRowId } from '../../../src/utils/message-row-ids';
import { followMarkedUnread, isLeftUnread } from './left-unread';
import type { ThreadListItem } from './thread-list-item';

const Actions = vi.hoisted(() => ({}) as { queueTask: any; queueTasks: any });
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/tasks/change-unread-task')),
  ...(await import('../../../src/utils/message-row-ids')),
  Actions,
}));

it('knows what the person has marked as unread, until they read it', () => {
  vi.stubGlobal('AppEnv', { savedState: {} });
  Actions.queueTask = announcement<[Task]>();
  Actions.queueTasks = announcement<[readonly Task[]]>();
  const stop = followMarkedUnread();
  const mark = (unread: boolean, ...threadIds: string[]) =>
    Actions.queueTasks([new ChangeUnreadTask({ unread, threadIds })]);
  const row = (id: string, unread = true) => new Thread({ id, unread }) as ThreadListItem;

  mark(true, 'a', 'b');
  mark(false, 'b');
  // Read on another device.
  const rows = [row('a'), row(messageRowId('a', 'm')), row('b'), row('new'), row('a', false)];
  expect(rows.map(isLeftUnread)).toEqual([true, true, false, false, false]);
  mark(false, 'a');
  expect(rows.some(isLeftUnread)).toBe(false);
  stop();
  mark(true, 'a');
  expect(rows.some(isLeftUnread)).toBe(false);
});
