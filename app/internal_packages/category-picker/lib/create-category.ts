import { Actions, SyncbackCategoryTask, TaskQueue, localized, type Category } from 'quenby-exports';

/**
 * Resolves when the server has made the folder or label, which may take as long as there is no connection.
 * The person is told of a failure.
 */
export async function createCategory(
  name: string,
  accountId: string,
  failure: string,
): Promise<Category | null> {
  const task = SyncbackCategoryTask.forCreating({ name, accountId });
  task.source = 'Category Picker: New Category';
  const finished = TaskQueue.waitForPerformRemote(task);
  Actions.queueTask(task);
  const { created } = (await finished) as SyncbackCategoryTask;
  if (!created) void AppEnv.showErrorDialog({ title: localized('Error'), message: failure });
  return created ?? null;
}
