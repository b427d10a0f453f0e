import { TaskQueue } from '../flux/stores/task-queue';
import type { Task } from '../flux/tasks/task';
import { localized } from '../intl';

/** Whether the server has taken the change of an event. If not, the person reads why. */
export async function isAccepted(
  task: Task,
  title = localized('The event could not be saved'),
): Promise<boolean> {
  const { error } = await TaskQueue.waitForPerformRemote(task);
  if (!error) return true;
  void AppEnv.showErrorDialog({ title, message: error.debuginfo ?? '' });
  return false;
}
