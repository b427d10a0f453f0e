import { KeyedError } from '../error-keys';
import type { TaskJSON } from '../model-json';
import { changeFolderTask } from './change-folder-task';
import { changeStarredTask } from './change-starred-task';
import { changeUnreadTask } from './change-unread-task';
import { destroyDraftTask } from './destroy-draft-task';
import { getManyRfc2822Task } from './get-many-rfc2822-task';
import { getMessageRfc2822Task } from './get-message-rfc2822-task';
import { sendDraftTask } from './send-draft-task';
import { syncbackDraftTask } from './syncback-draft-task';
import { syncbackMetadataTask } from './syncback-metadata-task';
import type { TaskWork } from './task-work';

/** How the tasks of each class are done, by the class's name. */
const taskTable: Readonly<Partial<Record<string, TaskWork>>> = {
  ChangeFolderTask: changeFolderTask,
  ChangeStarredTask: changeStarredTask,
  ChangeUnreadTask: changeUnreadTask,
  DestroyDraftTask: destroyDraftTask,
  GetManyRFC2822Task: getManyRfc2822Task,
  GetMessageRFC2822Task: getMessageRfc2822Task,
  SendDraftTask: sendDraftTask,
  SyncbackDraftTask: syncbackDraftTask,
  SyncbackMetadataTask: syncbackMetadataTask,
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
