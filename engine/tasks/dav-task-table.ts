import {
  changeContactGroupMembershipTask,
  destroyContactGroupTask,
  destroyContactTask,
  syncbackContactGroupTask,
  syncbackContactTask,
} from './contact-tasks';
import { destroyEventTask, destroyModelTask, syncbackEventTask } from './event-tasks';
import { eventRSVPTask, sendEventInviteTask } from './invitation-tasks';
import type { TaskWork } from './task-work';
import { destroyTodoTask, syncbackTodoTask } from './todo-tasks';

/** How the tasks of calendars and contacts are done, by the names of their classes. */
export const davTaskTable: Readonly<Partial<Record<string, TaskWork>>> = {
  ChangeContactGroupMembershipTask: changeContactGroupMembershipTask,
  DestroyContactGroupTask: destroyContactGroupTask,
  DestroyContactTask: destroyContactTask,
  DestroyEventTask: destroyEventTask,
  DestroyModelTask: destroyModelTask,
  DestroyTodoTask: destroyTodoTask,
  EventRSVPTask: eventRSVPTask,
  SendEventInviteTask: sendEventInviteTask,
  SyncbackContactGroupTask: syncbackContactGroupTask,
  SyncbackContactTask: syncbackContactTask,
  SyncbackEventTask: syncbackEventTask,
  SyncbackTodoTask: syncbackTodoTask,
};
