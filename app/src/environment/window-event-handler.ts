import { hub } from '../global/hub';
import { pluginGuide } from '../packages/plugin-guide';
import { hostOfWindow } from '../platform/current-platform';
import type { PrepareUnload } from '../platform/host-page';
import { ipcBridge } from '../platform/ipc';
import type { CommandHandlers } from '../registries/command-registry';
import { followAttention } from '../services/attention';
import { mayFormsGo } from '../services/unsaved-forms';
import { developerToolsAvailable } from './developer-tools';
import { editingCommands } from './editing-commands';
import { showMenuOfField } from './field-menu';
import { openLink, resolveHref, type LinkToOpen } from './links';
import { announceScrollGestures } from './scroll-gestures';
import { UnloadProtocol } from './unload-protocol';

/** Ties the window to the main process and to its page, and lets nothing get lost when it closes. */
export class WindowEventHandler {
  /** Whoever wants the page to go; called when nothing keeps it any more. */
  private readonly letGo: (() => void)[] = [];
  private readonly unloading = new UnloadProtocol(() => {
    if (this.isReadyToGo()) for (const done of this.letGo.splice(0)) done();
  });

  constructor() {
    setTimeout(() => this.showDevModeMessages(), 1);
    this.followMainProcess();
    hostOfWindow()?.onPrepareUnload(done => this.prepareUnload(done));
    AppEnv.commands.add(document.body, this.windowCommands());
    AppEnv.commands.add(document.body, editingCommands);
    announceScrollGestures();
    followAttention();
    this.followLinks();
    // After whoever has a menu of their own for the place.
    window.addEventListener('contextmenu', showMenuOfField);
    // The engines' next try may be minutes away, also the one that finds the network gone.
    for (const change of ['online', 'offline']) {
      window.addEventListener(change, () => {
        if (AppEnv.isMainWindow()) AppEnv.drovanBridge.sendSyncMailNow();
      });
    }
  }

  addUnloadCallback(callback: PrepareUnload): void {
    this.unloading.addUnloadCallback(callback);
  }

  addReadyToUnloadCallback(callback: () => void): void {
    this.unloading.addReadyToUnloadCallback(callback);
  }

  removeUnloadCallback(callback: PrepareUnload): void {
    this.unloading.removeUnloadCallback(callback);
  }

  runUnloadCallbacks(): boolean {
    return this.unloading.runUnloadCallbacks();
  }

  runUnloadFinished(): void {
    this.unloading.runUnloadFinished();
  }

  openLink(link: LinkToOpen): void {
    openLink(link);
  }

  resolveHref(element: unknown): string | undefined {
    return resolveHref(element);
  }

  /** Welcomes whoever looks behind the interface. */
  showDevModeMessages(): void {
    if (!AppEnv.isMainWindow() || AppEnv.inDevMode()) return;
    console.log(
      `%cWelcome to Quenby! If you are working on a plugin, turn on "Developer > Run with Debug Flags" for better error messages. How to write one: ${pluginGuide()}`,
      'font-weight: bold',
    );
  }

  /** The main process asks before the page goes, and closes or loads it when we are done. */
  private prepareUnload(done: () => void): boolean {
    // Before anybody finishes their work: the window may stay.
    if (!mayFormsGo(() => this.prepareUnload(done) && done())) return false;
    if (this.isReadyToGo()) return true;
    this.letGo.push(done);
    return false;
  }

  private isReadyToGo(): boolean {
    if (!AppEnv.inSpecMode()) {
      if (!this.runUnloadCallbacks()) return false;
      AppEnv.storeWindowDimensions();
      AppEnv.saveWindowStateAndUnload();
    }
    return true;
  }

  private followMainProcess() {
    ipcBridge.on('update-available', (_event, details) => AppEnv.updateAvailable(details));
    ipcBridge.on('browser-window-focus', () => {
      document.body.classList.remove('is-blurred');
      window.dispatchEvent(new Event('browser-window-focus'));
    });
    ipcBridge.on('browser-window-blur', () => {
      document.body.classList.add('is-blurred');
      window.dispatchEvent(new Event('browser-window-blur'));
    });
    for (const notice of ['browser-window-hide', 'browser-window-show']) {
      ipcBridge.on(notice, () => window.dispatchEvent(new Event(notice)));
    }
    ipcBridge.on('command', (_event, command: string, ...args: unknown[]) =>
      AppEnv.commands.dispatch(command, args[0]),
    );
  }

  private windowCommands(): CommandHandlers {
    return {
      'window:toggle-full-screen': () => AppEnv.toggleFullScreen(),
      'window:close': () => AppEnv.close(),
      'window:reload': () => AppEnv.reload(),
      ...(developerToolsAvailable() && {
        'window:toggle-dev-tools': () => AppEnv.toggleDevTools(),
      }),
      'window:open-drovan-logs': () => AppEnv.drovanBridge.openLogs(),
      'window:sync-mail-now': () => AppEnv.drovanBridge.sendSyncMailNow(),
      'window:attach-to-xcode': () =>
        [...AppEnv.drovanBridge.clients().values()].at(-1)?.attachToXcode(),
      'window:toggle-component-regions': () => hub().ComponentRegistry.toggleComponentRegions(),
      'window:create-package': () => AppEnv.packages.createPackageManually(),
      'window:install-package': () => AppEnv.packages.installPackageManually(),
    };
  }

  /** No click ever leaves the page: the host prevents that. Here it gets its meaning. */
  private followLinks() {
    document.addEventListener('click', event => {
      if (this.resolveHref(event.target) === undefined) return;
      event.preventDefault();
      this.openLink(event);
    });
  }
}
