import { EventEmitter } from 'node:events';
import { statfs } from 'node:fs/promises';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import { Config } from '../config/config';
import { IDENTITY_ROOTS } from '../config/service-addresses';
import { initializeLocalization, localized } from '../intl';
import type { InterfaceLanguages } from '../platform/app-boot';
import { isWindows } from '../platform/current-platform';
import { ApplicationMenu } from './application-menu';
import { bootFacts } from './boot-facts';
import { installCommands } from './commands';
import { ConfigMigrator } from './config-migrator';
import { ConfigPersistenceManager } from './config-persistence-manager';
import { CredentialStore } from './credential-store';
import { defaultClient } from './desktop/default-client';
import { addToDockOnce } from './desktop/dock-entry';
import { replaceFormerShortcut } from './desktop/launch-at-login-windows';
import { NotificationService } from './desktop/notification-ipc';
import { desktopName } from './desktop/package-description';
import { SystemAccentWatcher } from './desktop/system-accent-watcher';
import { SystemTrayManager } from './desktop/system-tray-manager';
import { WindowsTaskbarManager } from './desktop/windows-taskbar-manager';
import { answerEnvironment, environmentFacts } from './environment-requests';
import { FirstQueries } from './first-queries';
import { KeptStorageFile } from './kept-storage-file';
import { chosenLanguage, LanguageFiles } from './language-files';
import { argumentsForSuccessor, type LaunchOptions } from './launch-options';
import { deleteDatabase } from './mail-database';
import { migrateDatabase } from './migration';
import { wantsRebuild } from './migration-failure';
import { answerPages } from './page-channels';
import { answerPageRequests } from './page-requests';
import { servePages } from './served-pages';
import { emptyConfigDir, takeResetFailure } from './settings-reset';
import { storedSettings } from './stored-settings';
import { StylesForPages } from './styles-for-pages';
import { routeUrl } from './url-routing';
import { AutoUpdateManager } from './updates/autoupdate-manager';
import { WindowsUpdater } from './updates/windows-updater';
import { UserPackages } from './user-packages';
import { MAIN_WINDOW, ONBOARDING_WINDOW } from './window-kinds';
import { WindowManager } from './window-manager';

export interface ApplicationOptions extends LaunchOptions {
  /** Prepared, and ours alone. */
  readonly configDirPath: string;
  readonly isDeveloperBuild: boolean;
}

interface PresentingBehavior {
  /** Leaves a window that is out of sight where it is. */
  readonly preserveHiddenOrMinimized?: boolean;
}

/**
 * The main process's one application. It owns all services that live as long as the program, and its
 * events are the `application:` commands, which menus, keys and pages send.
 */
export class Application extends EventEmitter {
  config!: Config;
  configPersistenceManager!: ConfigPersistenceManager;
  windowManager!: WindowManager;
  applicationMenu!: ApplicationMenu;
  autoUpdateManager!: AutoUpdateManager;
  notificationService!: NotificationService;
  systemTrayManager!: SystemTrayManager;
  systemAccentWatcher!: SystemAccentWatcher;
  windowsTaskbarManager?: WindowsTaskbarManager;
  private readonly languages: LanguageFiles;
  private readonly firstQueries: FirstQueries;
  private readonly keptStorage: KeptStorageFile;
  readonly userPackages: UserPackages;
  readonly styles: StylesForPages;
  private migration: Promise<void> | undefined;
  /** Whether everything is there but the windows. If not, the program is about to end. */
  private prepared: Promise<boolean> | undefined;
  private isInitialized = false;
  private isResetting = false;
  /** The next one goes on at once, also with the mail that waits. */
  isRelaunching = false;
  /** What has arrived while the program was starting, in order. */
  private readonly waiting: (() => void)[] = [];

  constructor(
    readonly host: DesktopHost,
    readonly options: ApplicationOptions,
    readonly reportError: (error: unknown, extra?: object) => void,
  ) {
    super();
    this.languages = new LanguageFiles(options.resourcePath);
    this.firstQueries = new FirstQueries(options.configDirPath);
    this.keptStorage = new KeptStorageFile(options.configDirPath);
    this.userPackages = new UserPackages(options);
    this.styles = new StylesForPages(options, this.userPackages);
  }

  /** Begins with what needs no window, while there is none. */
  prepare() {
    const environment = process.env.QUENBY_ENV as keyof typeof IDENTITY_ROOTS;
    const identityServer = IDENTITY_ROOTS[environment] ?? IDENTITY_ROOTS.production;
    this.migration = migrateDatabase(this.host, identityServer).then(() =>
      this.host.database.prepare(),
    );
    this.migration.catch(() => {}); // told to the person once there are windows
    const { languages, options } = this;
    initializeLocalization(languages.languagesFor(chosenLanguage(options.configDirPath)));
    const settings = storedSettings(options.configDirPath)?.core;
    this.styles.prepare({ settings, isSystemDark: this.host.appearance.isDark });
    servePages(this.host, options);
    this.userPackages.serve(this.host);
    this.prepared = this.prepareServices();
    this.prepared.catch(() => {}); // told by `start`
  }

  private async prepareServices(): Promise<boolean> {
    if (!(await this.migrate()) || !(await this.loadConfig())) return false;
    this.createServices();
    this.listen();
    return true;
  }

  async start() {
    if (!(await this.prepared)) return;
    this.isInitialized = true;
    this.handleLaunchOptions(this.options);
    for (const act of this.waiting.splice(0)) act();
    this.tellOfFailedReset();
    // The programs that it starts would take time from the first window.
    const [first] = this.windowManager.getOpenWindows();
    first?.waitForLoad(() => this.registerWithSystem());
  }

  /** Begins when this process has ended; callers then quit. */
  relaunch(args: readonly string[] = process.argv.slice(2)) {
    this.isRelaunching = true;
    this.host.relaunch(argumentsForSuccessor(args));
  }

  /** Acts on a command line: our own, or that of somebody who has started the program again. */
  handleLaunchOptions({ pathsToOpen, urlsToOpen }: LaunchOptions) {
    this.whenStarted(() => {
      const opensSomething = pathsToOpen.length > 0 || urlsToOpen.length > 0;
      this.ensureWindowsForTokenState({ preserveHiddenOrMinimized: opensSomething });
      if (pathsToOpen.length > 0) this.openComposerWithFiles(pathsToOpen);
      for (const url of urlsToOpen) this.openUrl(url);
    });
  }

  /** The main window for whoever has an account, and account setup for everybody else. */
  ensureWindowsForTokenState(behavior?: PresentingBehavior) {
    if (!this.isInitialized) return; // they open in a moment anyway
    if (this.config.get('accounts')?.length > 0) {
      this.windowManager.ensureWindow(MAIN_WINDOW, {}, behavior);
    } else {
      const title = localized('Welcome to Quenby');
      this.windowManager.ensureWindow(ONBOARDING_WINDOW, { title }, behavior);
    }
  }

  /** A link that the desktop, a page or another start of the program hands over. */
  openUrl(url: string) {
    this.whenStarted(() => routeUrl(url, this));
  }

  /** What the main window's page does for whoever asks from outside its window. */
  tellMainWindow(message: string, ...details: unknown[]) {
    this.whenStarted(() => this.windowManager.get(MAIN_WINDOW)?.sendMessage(message, ...details));
  }

  openComposerWithFiles(paths: readonly string[]) {
    for (const path of paths) this.host.files.allow(path);
    this.windowManager.get(MAIN_WINDOW)?.sendMessage('mailfiles', paths);
  }

  /** From a menu: ours when we know it, else for the window that the person works in. */
  sendCommand(command: string, ...args: unknown[]) {
    if (this.emit(command, ...args)) return;
    const { windowManager } = this;
    const window = windowManager.focusedWindow() ?? windowManager.get(MAIN_WINDOW);
    window?.sendCommand(command, ...args);
  }

  getMainWindow(): HostWindow | null {
    return this.windowManager.get(MAIN_WINDOW)?.hostWindow ?? null;
  }

  isQuitting(): boolean {
    return this.host.isQuitting;
  }

  interfaceLanguages(): InterfaceLanguages {
    return this.languages.languagesFor(this.config.get('core.intl.language'));
  }

  /** What a page learns of the client before its code runs. It waits meanwhile. */
  bootFacts(hostWindow: HostWindow) {
    this.windowManager.windowOf(hostWindow)?.pageStarts();
    const { configPersistenceManager: config, languages } = this;
    const isMain = hostWindow === this.getMainWindow();
    return {
      ...bootFacts({ config, languages }),
      ...environmentFacts(this),
      firstQueries: isMain ? this.firstQueries.take() : [],
      keptEntries: isMain ? this.keptStorage.entries() : null,
    };
  }

  /** Starts anew without the local copy of the mail, which the engines then fetch again. */
  async resetDatabase({ errorMessage }: { errorMessage?: string } = {}) {
    if (this.isResetting) return;
    this.isResetting = true;
    if (errorMessage) {
      await this.host.dialogs.messageBox({
        type: 'warning',
        message: localized(
          'We encountered a problem with your local email database. We will now attempt to rebuild it.',
        ),
        detail: errorMessage,
        buttons: [localized('Okay')],
        cancelId: 0,
      });
    }
    this.windowManager.destroyAllWindows();
    await this.deleteDatabaseAndRelaunch();
  }

  private async deleteDatabaseAndRelaunch() {
    const { host, options } = this;
    // Whoever still wrote would leave a database that lacks its beginning.
    await Promise.all([host.engines.endAll(), host.database.close()]);
    await deleteDatabase(options.configDirPath);
    this.relaunch();
    host.quit();
  }

  /** Starts anew as after the installation. */
  resetAccountsAndSettings() {
    const { host, options } = this;
    host.once('will-exit', () => emptyConfigDir(options.configDirPath));
    this.relaunch();
    // What the pages still have to save goes too.
    host.exit();
  }

  /** Calls back at once unless the first windows are still to open. */
  private whenStarted(act: () => void) {
    if (this.isInitialized) act();
    else this.waiting.push(act);
  }

  private createUpdateManager(): AutoUpdateManager {
    const { host, options, config } = this;
    const manager = new AutoUpdateManager({
      ...options,
      host,
      config,
      announce: release => this.windowManager.sendToAllWindows('update-available', {}, release),
    });
    manager.on('state-changed', state => {
      const isReady = state === 'update-available';
      host.publish('availableUpdate', isReady ? manager.getReleaseDetails() : null);
    });
    return manager;
  }

  /** A copy that nobody has installed goes without the links that begin with "quenby:". */
  private registerWithSystem() {
    const ignore = () => {};
    addToDockOnce(this.config);
    if (!isWindows()) {
      defaultClient.register('quenby').catch(ignore);
    } else if (WindowsUpdater.existsSync()) {
      // The installer could not wait for all of it.
      void WindowsUpdater.registerAppUserModelId();
      WindowsUpdater.createRegistryEntries({
        allowEscalation: false,
        registerDefaultIfPossible: false,
      }).catch(ignore);
      replaceFormerShortcut().catch(ignore);
    }
  }

  private tellOfFailedReset() {
    const { configDirPath } = this.options;
    const reason = takeResetFailure(configDirPath);
    if (reason === null) return;
    void this.host.dialogs.messageBox({
      type: 'error',
      message: localized(
        'Could not reset accounts and settings. Please delete the folder %@ manually.\n\n%@',
        configDirPath,
        reason,
      ),
      buttons: [localized('Okay')],
      cancelId: 0,
    });
  }

  /** Whether the local database can be used now. If not, the program is about to end. */
  private async migrate(): Promise<boolean> {
    try {
      await this.migration;
      return true;
    } catch (error) {
      const { bavail, bsize } = await statfs(this.options.configDirPath);
      if (await wantsRebuild(this.host.dialogs, error, bavail * bsize)) {
        await this.deleteDatabaseAndRelaunch();
      } else this.host.quit();
      return false;
    }
  }

  /** Whether there are settings now. If not, the program is about to end. */
  private async loadConfig(): Promise<boolean> {
    const { host, options } = this;
    const manager = new ConfigPersistenceManager({
      ...options,
      dialogs: host.dialogs,
      quit: () => host.quit(),
    });
    this.configPersistenceManager = manager;
    this.config = new Config(manager, this.reportError);
    await manager.load();
    if (manager.userWantsToPreserveErrors) return false;
    this.config.load();
    new ConfigMigrator(this.config).migrate();
    return true;
  }

  /** No page can ask for anything before this has ended: it runs in one turn. */
  private createServices() {
    const { host, options, config } = this;
    this.autoUpdateManager = this.createUpdateManager();
    this.applicationMenu = new ApplicationMenu({
      ...options,
      developerToolsAvailable: options.isDeveloperBuild,
      autoUpdateManager: this.autoUpdateManager,
      getOpenWindows: () => this.windowManager?.getOpenWindows() ?? [],
      sendCommand: (command, args) => this.sendCommand(command, args),
      quit: () => this.sendCommand('application:quit'),
    });
    this.windowManager = new WindowManager({
      ...options,
      host,
      config,
      appVersion: options.version,
      initializeInBackground: options.background,
      isInReach: () => this.systemTrayManager.isInReach,
      onWindow: window => this.applicationMenu.addWindow(window),
    });
    this.notificationService = new NotificationService({
      host,
      desktopName,
      resourcePath: options.resourcePath,
      sendToAllWindows: (channel, news) => this.windowManager.sendToAllWindows(channel, {}, news),
      flashFrame: () => this.windowsTaskbarManager?.flashFrame(),
    });
    this.systemAccentWatcher = new SystemAccentWatcher(host.appearance);
    this.systemTrayManager = new SystemTrayManager(process.platform, this);
    if (host.taskbar) this.windowsTaskbarManager = new WindowsTaskbarManager(host.taskbar, this);
  }

  private listen() {
    const { host, windowManager, systemAccentWatcher } = this;
    const credentials = new CredentialStore(this.configPersistenceManager, host.secrets);
    installCommands(this);
    answerPageRequests(host, {
      config: this.configPersistenceManager,
      credentials,
      openUrl: url => this.openUrl(url),
      relaunch: () => this.relaunch(),
    });
    answerPages(this);
    answerEnvironment(this);
    this.keptStorage.answer(host);
    systemAccentWatcher.on('change', color =>
      windowManager.sendToAllWindows('system-accent-color-changed', {}, color),
    );
    systemAccentWatcher.on('dark-mode-change', isDark =>
      windowManager.sendToAllWindows('system-dark-mode-changed', {}, isDark),
    );
    host.once('will-exit', () => this.configPersistenceManager.saveLast());
    host.on('window-all-closed', () => windowManager.quitWinLinuxIfNoWindows());
    host.on('before-quit', () => {
      windowManager.cleanupBeforeAppQuit();
      this.systemTrayManager.destroyTray();
    });
    host.on('windows-lost', lost => {
      this.ensureWindowsForTokenState();
      windowManager.reopenForWriting(lost);
    });
  }
}
