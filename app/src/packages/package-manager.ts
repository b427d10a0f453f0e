import { localized } from '../intl';
import { Package } from '../package';
import { appBoot } from '../platform/app-boot';
import { askApplication } from '../platform/application-requests';
import { dialogBridge } from '../platform/dialog-bridge';
import { shellBridge } from '../platform/shell-bridge';
import { builtInFolders, userFolder } from './loadable-folders';
import type { LoadablePackageFolder } from './package-folder';
import { installPackage } from './package-installer';
import { pluginGuide } from './plugin-guide';

export interface PackageManagerOptions {
  readonly configDirPath: string;
  readonly resourcePath: string;
  readonly devMode: boolean;
  readonly safeMode: boolean;
}

/** What the person sees at once comes first. */
const DEFERRED_MS = 2500;

/** Knows all packages, and activates those that belong into this window. */
export class PackageManager {
  readonly configDirPath: string;
  readonly resourcePath: string;
  /** In the order in which a later package of a name takes the place of an earlier one. */
  readonly packageDirectories: readonly string[];
  private readonly available = new Map<string, Package>();
  private readonly active = new Map<string, Package>();
  private waiting: Package[] = [];
  /** Signing out stops nothing, so this stays true. */
  private identityPresent: boolean;

  constructor({ configDirPath, resourcePath, devMode, safeMode }: PackageManagerOptions) {
    this.configDirPath = configDirPath;
    this.resourcePath = resourcePath;
    this.packageDirectories = [
      `${resourcePath}/internal_packages`,
      ...(safeMode ? [] : [`${configDirPath}/packages`]),
      ...(devMode && !safeMode ? [`${configDirPath}/dev/packages`] : []),
    ];
    this.identityPresent = Boolean(AppEnv.config.get('identity'));
    AppEnv.config.onDidChange('identity', ({ newValue }) => this.identityChanged(newValue));
    this.discoverPackages();
  }

  discoverPackages(): void {
    // The main process has left out those that this mode must not see.
    const folders = [
      ...builtInFolders(this.resourcePath),
      ...appBoot().userPackages.map(userFolder),
    ];
    for (const found of folders.flatMap(packageIn)) this.available.set(found.name, found);
  }

  /** Those that another window has installed since this one began. */
  async discoverNewThemes(): Promise<void> {
    const folders = (await askApplication('packages:list')).map(userFolder);
    for (const found of folders.flatMap(packageIn)) {
      if (found.isTheme() && !this.available.has(found.name)) this.available.set(found.name, found);
    }
  }

  activatePackages(windowType: string): void {
    const matching = this.getAvailablePackages().filter(
      ({ windowTypes }) => windowTypes[windowType] || windowTypes.all,
    );
    // What two packages add to one place stands in the same order everywhere, also where the second one is not late.
    const isNeverLate = ({ json }: Package) => Number(json.syncInit === true);
    for (const one of matching.sort((each, next) => isNeverLate(next) - isNeverLate(each))) {
      if (one.startsWith(windowType)) this.activatePackage(one);
      else this.waiting.push(one);
    }
    setTimeout(() => {
      for (const one of this.waiting.splice(0)) this.activatePackage(one);
    }, DEFERRED_MS);
  }

  /** Does nothing when something speaks against it. A failure of the package stays its own. */
  activatePackage(one: Package): void {
    const { name } = one;
    if (this.active.has(name) || one.isTheme()) return;
    if (one.isOptional() && AppEnv.config.get('core.disabledPackages')?.includes(name)) return;
    if (one.isIdentityRequired() && !this.identityPresent) return;
    if (!one.isEngineSet()) {
      console.error(
        localized(
          `This plugin or theme %@ does not list "quenby" in it's package.json's "engines" field. Ask the developer to test the plugin with Quenby and add it, or follow the instructions here: %@`,
          name,
          pluginGuide(),
        ),
      );
      return;
    }
    this.active.set(name, one);
    try {
      one.activate();
    } catch (error) {
      this.active.delete(name);
      one.disposeAll();
      this.tellOfFailure(one, error);
    }
  }

  /** They stay active until the page has gone. */
  deactivatePackages(): void {}

  getAvailablePackages(): Package[] {
    return [...this.available.values()];
  }

  getActivePackages(): Package[] {
    return [...this.active.values()];
  }

  getPackageNamed(name: string): Package | undefined {
    return this.available.get(name);
  }

  isPackageActive(name: string): boolean {
    return this.active.has(name);
  }

  /** Shows how to write one. */
  createPackageManually(): void {
    void shellBridge.openPath(pluginGuide());
  }

  /** Asks the person for a folder and installs what is in it. */
  async installPackageManually(): Promise<void> {
    const { response } = await dialogBridge.showMessageBox({
      type: 'warning',
      message: localized('Only install plugins from sources you trust'),
      detail: localized(
        'Quenby plugins run in the application and have access to your email data. Only install plugins from developers you trust.',
      ),
      buttons: [localized('Cancel'), localized('Continue')],
      defaultId: 0,
      cancelId: 0,
    });
    if (response !== 1) return;
    const choice = {
      title: localized('Choose Directory'),
      buttonLabel: localized('Choose'),
      properties: ['openDirectory'] as const,
    };
    AppEnv.showOpenDialog(choice, ([folder]) => {
      if (folder) void this.installPackageFromPath(folder, tellOfInstallation);
    });
  }

  /** A package that runs already stays the one that runs, until the next start. */
  async installPackageFromPath(
    folder: string,
    callback: (error: Error | null, packageName?: string) => void,
  ): Promise<void> {
    let installed: Package;
    try {
      installed = new Package(userFolder(await installPackage(folder, this.configDirPath)));
    } catch (error) {
      callback(error as Error);
      return;
    }
    this.available.set(installed.name, installed);
    if (installed.isTheme()) AppEnv.themes.setActiveTheme(installed.name);
    else this.activatePackage(installed);
    callback(null, installed.name);
  }

  private identityChanged(identity: unknown) {
    if (this.identityPresent || !identity) return;
    this.identityPresent = true;
    // Before that the window's start comes to them anyway.
    if (AppEnv.bootComplete) this.activatePackages(AppEnv.getWindowType());
  }

  private tellOfFailure(failed: Package, error: unknown) {
    const reason = (error as Partial<Error>)?.message || String(error);
    const message = localized('Failed to activate plugin %@: %@', failed.name, reason);
    if (failed.directory.startsWith(`${this.resourcePath}/`)) {
      AppEnv.reportError(new Error(message, { cause: error }));
    } else {
      console.error(message, error);
    }
  }
}

function packageIn(folder: LoadablePackageFolder): Package | [] {
  try {
    return new Package(folder);
  } catch (error) {
    tellOfUnreadable(folder.directory, error);
    return [];
  }
}

function tellOfUnreadable(directory: string, error: unknown) {
  if (error instanceof Package.NoPackageJSONError) return;
  if (error instanceof Package.InvalidPackageNameError) {
    console.error(error.message);
    return;
  }
  const folderName = directory.split('/').at(-1)!;
  AppEnv.reportError(
    new Error(localized('Unable to read package.json for %@: %@', folderName, String(error))),
  );
}

function tellOfInstallation(error: Error | null, packageName?: string) {
  void AppEnv.showErrorDialog(
    error
      ? { title: localized('Could not install plugin'), message: error.message }
      : {
          title: localized('Plugin installed! 🎉'),
          message: localized(
            "%@ has been installed and enabled. No need to restart! If you don't see the plugin loaded, check the console for errors.",
            packageName!,
          ),
        },
  );
}
