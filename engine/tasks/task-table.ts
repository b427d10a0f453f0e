import { KeyedError } from '../error-keys';
import type { TaskJSON } from '../model-json';
import { changeFolderTask } from './change-folder-task';
import { changeRoleMappingTask } from './change-role-mapping-task';
import { changeStarredTask } from './change-starred-task';
import { changeUnreadTask } from './change-unread-task';
import { davTaskClasses } from './dav-task-classes';
import { destroyCategoryTask } from './destroy-category-task';
import { destroyDraftTask } from './destroy-draft-task';
import { expungeAllInFolderTask } from './expunge-all-in-folder-task';
import { getManyRfc2822Task } from './get-many-rfc2822-task';
import { getMessageRfc2822Task } from './get-message-rfc2822-task';
import { sendDraftTask } from './send-draft-task';
import { syncbackCategoryTask } from './syncback-category-task';
import { syncbackDraftTask } from './syncback-draft-task';
import { syncbackMetadataTask } from './syncback-metadata-task';
import type { TaskWork } from './task-work';

/** How the tasks of each class are done, by the class's name. */
const taskTable: Readonly<Partial<Record<string, TaskWork>>> = {
  ChangeFolderTask: changeFolderTask,
  ChangeRoleMappingTask: changeRoleMappingTask,
  ChangeStarredTask: changeStarredTask,
  ChangeUnreadTask: changeUnreadTask,
  DestroyCategoryTask: destroyCategoryTask,
  DestroyDraftTask: destroyDraftTask,
  ExpungeAllInFolderTask: expungeAllInFolderTask,
  GetManyRFC2822Task: getManyRfc2822Task,
  GetMessageRFC2822Task: getMessageRfc2822Task,
  SendDraftTask: sendDraftTask,
  SyncbackCategoryTask: syncbackCategoryTask,
  SyncbackDraftTask: syncbackDraftTask,
  SyncbackMetadataTask: syncbackMetadataTask,
};

/** Loaded before the first of its tasks: many accounts have no calendar, and never one. */
let davTaskTable: typeof taskTable | undefined;

export async function loadDavTasks(): Promise<void> {
  ({ davTaskTable } = await import('./dav-task-table'));
}

/** Whether `loadDavTasks` has to come first. */
export const isWithoutCode = ({ __cls }: Pick<TaskJSON, '__cls'>) =>
  !davTaskTable && davTaskClasses.includes(__cls);

/** A task that nobody can do ends at once, with an error: the client would wait for ever. */
const notSupported: TaskWork = {
  lane: 'mail',
  prepare({ __cls }) {
    throw new KeyedError('not-supported', __cls);
  },
  changeLocally() {
    // Never reached: there is nothing to prepare.
  },
  async changeServer() {
    // Never reached either.
  },
};

export function workFor(task: TaskJSON): TaskWork {
  return taskTable[task.__cls] ?? davTaskTable?.[task.__cls] ?? notSupported;
}
