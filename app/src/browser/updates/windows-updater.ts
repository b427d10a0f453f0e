import { copyFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { release, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { DesktopHost } from '../../../../host/contract';
import { shortcutFile, type Shortcut } from './shortcut-file';
import { registryTool, runToEnd, startDetached } from './windows-programs';

/** The program that the installer has started. */
export interface StartedProgram {
  quit(): void;
}

interface RegistrationOptions {
  /** Asks for the rights of an administrator, which Windows 7 wants. */
  readonly allowEscalation: boolean;
  readonly registerDefaultIfPossible: boolean;
}

/** By these Windows knows our notifications. The installer writes the first into its own shortcuts. */
export const SHORTCUT_APPLICATION_ID = 'com.squirrel.quenby.quenby';
export const NOTIFICATION_ACTIVATOR = '{6B1F0B0E-6E5B-4F0C-9F53-3E1C0A7A5D42}';

const { APPDATA = '', USERPROFILE, HOME = '' } = process.env;
/** Each version lies in a folder of its own beside the installer's update program. */
const appFolder = dirname(process.execPath);
const rootFolder = dirname(appFolder);
const updateProgram = join(rootFolder, 'Update.exe');
const executableName = basename(process.execPath);
const resource = (name: string) => join(appFolder, 'resources', name);
const icon = resource('quenby-square.ico');

const shortcutFolders = [
  join(APPDATA, 'Microsoft', 'Windows', 'Start Menu', 'Programs'),
  join(USERPROFILE || HOME, 'Desktop'),
];
const TILE_FILES = ['quenby-75px.png', 'quenby-150px.png', 'quenby.VisualElementsManifest.xml'];

/**
 * What the installer of Windows asks of the program when it installs, updates or removes it, and what
 * makes the program known to Windows as a mail client.
 */
export const WindowsUpdater = {
  /** Whether this copy was installed, and can be updated. */
  existsSync: () => existsSync(updateProgram),

  /** Has the update program do something, and gives what it has printed. */
  spawn: (args: readonly string[]) => runToEnd(updateProgram, args),

  /** Gives whether Windows opens mail links with this program now, without asking the person. */
  async createRegistryEntries(options: RegistrationOptions): Promise<boolean> {
    const isOld = release().startsWith('6.1');
    if (isOld && !options.allowEscalation) return false;
    const importFile = (path: string) =>
      isOld
        ? runToEnd(resource('elevate.cmd'), [registryTool, 'import', path])
        : runToEnd(registryTool, ['import', path]);
    const template = await readFile(resource('quenby-mailto-registration.reg'), 'utf8');
    const path = join(tmpdir(), `quenby-reg-${Date.now()}.reg`);
    const content = filled(template, isOld ? 'HKEY_LOCAL_MACHINE' : 'HKEY_CURRENT_USER');
    await writeFile(path, content, 'utf16le');
    const isRegistered = importFile(path);
    if (!isOld || !options.registerDefaultIfPossible) {
      await isRegistered;
      return false;
    }
    await isRegistered.catch(() => {});
    await importFile(resource('quenby-mailto-default.reg'));
    return true;
  },

  /** Gives notifications and the taskbar our name and picture. */
  async registerAppUserModelId(): Promise<void> {
    for (const [name, value] of identity()) {
      try {
        await runToEnd(registryTool, identityArguments(name, value));
      } catch (error) {
        console.warn(`Failed to register AUMID ${name}:`, error);
      }
    }
  },

  /** Comes back as the version that was installed last. */
  restartQuenby(program: Pick<DesktopHost, 'quit' | 'once'>): void {
    // It waits for our end: until then another start would only reach us.
    program.once('will-exit', () =>
      startDetached(updateProgram, ['--processStartAndWait', executableName]),
    );
    program.quit();
  },

  handleSquirrelInstall(program: StartedProgram): void {
    registerMailClientCapabilities();
    createInstallerShortcuts();
    copyVisualElements();
    removeFormerShortcuts();
    for (const folder of shortcutFolders) {
      const path = join(folder, 'Quenby.lnk');
      if (!existsSync(path)) ignoringErrors(() => writeFileSync(path, shortcutFile(ownShortcut())));
    }
    for (const [name, value] of identity()) {
      startDetached(registryTool, identityArguments(name, value));
    }
    program.quit();
  },

  /** The running program still holds its lock: the person starts the new one. */
  handleSquirrelUpdated(program: StartedProgram): void {
    registerMailClientCapabilities();
    createInstallerShortcuts();
    copyVisualElements();
    program.quit();
  },

  handleSquirrelUninstall(program: StartedProgram): void {
    startDetached(updateProgram, ['--removeShortcut', executableName]);
    removeFormerShortcuts();
    program.quit();
  },
};

/** The installer gives its hooks a few seconds only, so nothing is waited for. */
function registerMailClientCapabilities(): void {
  ignoringErrors(() => {
    const template = readFileSync(resource('quenby-mailto-registration.reg'), 'utf8');
    const path = join(tmpdir(), `quenby-caps-${Date.now()}.reg`);
    writeFileSync(path, filled(template, 'HKEY_CURRENT_USER'), 'utf16le');
    startDetached(registryTool, ['import', path]);
  });
}

/** Begins with the mark by which Windows knows its own encoding: folders can be named in any script. */
function filled(template: string, rootKey: string): string {
  const escaped = (path: string) => path.replaceAll('\\', '\\\\');
  return `\ufeff${template}`
    .replaceAll('{{PATH_TO_ROOT_FOLDER}}', () => escaped(rootFolder))
    .replaceAll('{{PATH_TO_APP_FOLDER}}', () => escaped(appFolder))
    .replaceAll('{{HKEY_ROOT}}', rootKey);
}

function identity(): readonly (readonly [name: string, value: string])[] {
  const name = ['DisplayName', 'Quenby'] as const;
  return existsSync(icon) ? [name, ['IconUri', icon]] : [name];
}

function identityArguments(name: string, value: string): readonly string[] {
  const key = `HKEY_CURRENT_USER\\SOFTWARE\\Classes\\AppUserModelId\\${SHORTCUT_APPLICATION_ID}`;
  return ['add', key, '/v', name, '/t', 'REG_SZ', '/d', value, '/f'];
}

function createInstallerShortcuts(): void {
  const locations = ['--shortcut-locations', 'Desktop,StartMenu'];
  startDetached(updateProgram, ['--createShortcut', executableName, ...locations]);
}

/** For an installer that has made none. */
function ownShortcut(): Shortcut {
  return {
    target: updateProgram,
    args: '--processStart quenby.exe',
    ...(existsSync(icon) && { icon }),
    description: 'Quenby',
    appUserModelId: SHORTCUT_APPLICATION_ID,
    toastActivatorClsid: NOTIFICATION_ACTIVATOR,
  };
}

function copyVisualElements(): void {
  ignoringErrors(() => {
    for (const name of TILE_FILES) copyFileSync(resource(name), join(rootFolder, name));
  });
}

/** The program has had another name. */
function removeFormerShortcuts(): void {
  for (const folder of shortcutFolders) ignoringErrors(() => rmSync(join(folder, 'Pellamy.lnk')));
}

/** No missing shortcut or picture may make an installation fail. */
function ignoringErrors(work: () => void): void {
  try {
    work();
  } catch {
    // The person can still start the program by other ways.
  }
}
