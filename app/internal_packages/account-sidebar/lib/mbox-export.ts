import {
  Actions,
  GetManyRFC2822Task,
  MboxUtils,
  TaskQueue,
  localized,
  type Category,
} from 'quenby-exports';

/** No file system takes them all. */
const FORBIDDEN_IN_NAMES = /[/?<>\\:*|"]/g;

/** All messages of a folder in one file, at a place that the person chooses. */
export function exportToMbox(category: Category): void {
  const options = {
    title: localized('Export folder as .mbox file'),
    buttonLabel: localized('Export'),
    defaultPath: `${(category.displayName || 'folder').replace(FORBIDDEN_IN_NAMES, '_')}.mbox`,
    filters: [{ name: 'mbox', extensions: ['mbox'] }],
  };
  void AppEnv.showSaveDialog(options, mboxPath => {
    if (mboxPath) void startExport(category, mboxPath);
  });
}

async function startExport({ accountId, id, path }: Category, mboxPath: string): Promise<void> {
  const format = 'mbox';
  if (TaskQueue.findTasks(GetManyRFC2822Task, { format, mboxPath }).length > 0) {
    void AppEnv.showErrorDialog(localized('An mbox export to this file is already in progress.'));
    return;
  }
  try {
    const outputDir = await MboxUtils.startMboxExport(mboxPath);
    const folder = { folderId: id, folderPath: path };
    Actions.queueTask(
      new GetManyRFC2822Task({ accountId, ...folder, outputDir, format, mboxPath }),
    );
  } catch (error) {
    const { message } = error as Error;
    void AppEnv.showErrorDialog(localized('The folder could not be exported: %@', message));
  }
}
