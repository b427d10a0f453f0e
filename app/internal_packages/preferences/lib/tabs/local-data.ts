import { Actions, DatabaseStore, Message, Platform, TaskQueue, localized } from 'quenby-exports';

const SEND_LATER = 'send-later';

/** Drops this computer's copy of the mail, and fetches it again. */
export async function resetCache(): Promise<void> {
  if (Platform.isBrowser()) {
    await resetReplica();
    return;
  }
  const mayReset = !(await hasUnfinishedWork()) || (await mayForgetWork());
  if (mayReset) Platform.ipcBridge.send('command', 'application:reset-database', {});
}

/** Makes the program what it was when it was started first. */
export async function resetAccountsAndSettings(): Promise<void> {
  if (Platform.isBrowser()) {
    resetBrowser();
    return;
  }
  const isWanted = await isConfirmed(
    localized('Are you sure?'),
    localized(
      'This deletes the folder %@ with all accounts, settings and plugins on this computer, and messages that have not been sent yet. Your mail stays on its servers.',
      AppEnv.getConfigDirPath(),
    ),
  );
  if (isWanted) Platform.ipcBridge.send('command', 'application:reset-accounts-and-settings');
}

/** Changes that the servers do not know of yet, and mail that waits for its moment. */
async function hasUnfinishedWork(): Promise<boolean> {
  if (TaskQueue.queue().length > 0) return true;
  const scheduled = await DatabaseStore.findAll(Message, { draft: true }).where(
    Message.attributes.pluginMetadata.contains(SEND_LATER),
  );
  return scheduled.some(draft => draft.metadataForPluginId(SEND_LATER)?.expiration);
}

function mayForgetWork(): Promise<boolean> {
  return isConfirmed(
    localized('Some of your changes have not reached the mail server yet.'),
    localized(
      'If you reset the cache now, they are lost, and so are messages that have not been sent yet.',
    ),
  );
}

async function isConfirmed(message: string, detail: string): Promise<boolean> {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'info',
    message,
    detail,
    buttons: [localized('Cancel'), localized('Reset')],
    defaultId: 0,
    cancelId: 0,
  });
  return response === 1;
}

/** Without their positions in the streams, the accounts are filled again from the beginning. */
async function resetReplica() {
  removeFromStorage(key => key.startsWith('quenby.cursor.'));
  const forget = `DELETE FROM _quenby_meta WHERE key LIKE 'cursor.%'`;
  await DatabaseStore._webDb?.run(forget).catch(AppEnv.reportError);
  window.location.reload();
}

function resetBrowser() {
  const question = localized(
    'This signs you out and clears local settings on this device. Your mail is safe on the server.',
  );
  if (!window.confirm(question)) return;
  removeFromStorage(key => key.startsWith('quenby.') && key !== 'quenby.identity');
  Actions.logoutQuenbyIdentity();
}

function removeFromStorage(isUnwanted: (key: string) => boolean) {
  for (const key of Object.keys(localStorage).filter(isUnwanted)) localStorage.removeItem(key);
}
