import { Platform, localized } from 'quenby-exports';

/** The file in which the person's own shortcuts stand, and which they may edit themselves. */
const NO_SHORTCUTS = '{}';

/** Gives a command this keystroke in place of all others. False when the person was told why not. */
export async function saveShortcut(command: string, keystroke: string): Promise<boolean> {
  return changeFile(async path => {
    const shortcuts = { ...(await readShortcuts(path)), [command]: keystroke };
    return JSON.stringify(shortcuts, null, 2);
  });
}

export async function removeAllShortcuts(): Promise<boolean> {
  return changeFile(async () => NO_SHORTCUTS);
}

/** Shows the file where the person can open it. */
export async function showShortcutsFile(): Promise<void> {
  const path = AppEnv.keymaps.getUserKeymapPath();
  const isThere = await hasFile(path);
  if (isThere || (await changeFile(async () => NO_SHORTCUTS))) {
    Platform.shellBridge.showItemInFolder(path);
  }
}

async function changeFile(contentFor: (path: string) => Promise<string>): Promise<boolean> {
  const path = AppEnv.keymaps.getUserKeymapPath();
  try {
    await Platform.filesBridge.replace(path, await contentFor(path));
    return true;
  } catch (error) {
    const problem = localized('Quenby was unable to modify your keymaps at %@.', path);
    await AppEnv.showErrorDialog(`${problem} ${(error as Error).message}`);
    return false;
  }
}

/** Fails for a file that makes no sense: written anew, it would lose what the person meant. */
async function readShortcuts(path: string): Promise<object> {
  const text = await readText(path);
  const shortcuts: unknown = JSON.parse(text ?? NO_SHORTCUTS);
  if (typeof shortcuts !== 'object' || shortcuts === null || Array.isArray(shortcuts)) {
    throw new Error(localized('The file does not hold a JSON object.'));
  }
  return shortcuts;
}

async function hasFile(path: string): Promise<boolean> {
  return (await readText(path).catch(() => '')) !== null;
}

/** Null when there is no file. */
async function readText(path: string): Promise<string | null> {
  try {
    return await Platform.filesBridge.readText(path);
  } catch (error) {
    if ((error as { code?: string }).code === 'ENOENT') return null;
    throw error;
  }
}
