import { WindowsUpdater, type StartedProgram } from './windows-updater';

/**
 * The installer of Windows starts each version once with such an option, to let it settle in or leave.
 * False when this is a start like any other.
 */
export function handleInstallerEvent(option: string | undefined, program: StartedProgram): boolean {
  switch (option) {
    case '--squirrel-install':
      WindowsUpdater.handleSquirrelInstall(program);
      return true;
    case '--squirrel-updated':
      WindowsUpdater.handleSquirrelUpdated(program);
      return true;
    case '--squirrel-uninstall':
      WindowsUpdater.handleSquirrelUninstall(program);
      return true;
    case '--squirrel-obsolete':
      program.quit();
      return true;
    default:
      return false;
  }
}
