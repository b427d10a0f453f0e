import { KeyedError } from '../error-keys';
import type { TaskJSON } from '../model-json';
import { changeFolderTask } from './change-folder-task';
import { changeRoleMappingTask } from './change-role-mapping-task';
import { changeStarredTask } from './change-starred-task';
import { changeUnreadTask } from './change-unread-task';
import { destroyCategoryTask } from './destroy-category-task';
import { destroyDraftTask } from './destroy-draft-task';
import { destroyEventTask, destroyModelTask, syncbackEventTask } from './event-tasks';
import { expungeAllInFolderTask } from './expunge-all-in-folder-task';
import { getManyRfc2822Task } from './get-many-rfc2822-task';
import { getMessageRfc2822Task } from './get-message-rfc2822-task';
import { sendDraftTask } from './send-draft-task';
import { syncbackCategoryTask } from './syncback-category-task';
import { syncbackDraftTask } from './syncback-draft-task';
import { syncbackMetadataTask } from './syncback-metadata-task';
import type { TaskWork } from './task-work';
import { destroyTodoTask, syncbackTodoTask } from './todo-tasks';

/** How the tasks of each class are done, by the class's name. */
const taskTable: Readonly<Partial<Record<string, TaskWork>>> = {
  ChangeFolderTask: changeFolderTask,
  ChangeRoleMappingTask: changeRoleMappingTask,
  ChangeStarredTask: changeStarredTask,
  ChangeUnreadTask: changeUnreadTask,
  DestroyCategoryTask: destroyCategoryTask,
  DestroyDraftTask: destroyDraftTask,
  DestroyEventTask: destroyEventTask,
  DestroyModelTask: destroyModelTask,
  DestroyTodoTask: destroyTodoTask,
  ExpungeAllInFolderTask: expungeAllInFolderTask,
  GetManyRFC2822Task: getManyRfc2822Task,
  GetMessageRFC2822Task: getMessageRfc2822Task,
  SendDraftTask: sendDraftTask,
  SyncbackCategoryTask: syncbackCategoryTask,
  SyncbackDraftTask: syncbackDraftTask,
  SyncbackEventTask: syncbackEventTask,
  SyncbackMetadataTask: syncbackMetadataTask,
  SyncbackTodoTask: syncbackTodoTask,
};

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
  return taskTable[task.__cls] ?? notSupported;
}
