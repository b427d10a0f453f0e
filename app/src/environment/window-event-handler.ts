import { hub } from '../global/hub';
import { pluginGuide } from '../packages/plugin-guide';
import { hostOfWindow } from '../platform/current-platform';
import { editFocused } from '../platform/editing-bridge';
import type { PrepareUnload } from '../platform/host-page';
import { ipcBridge } from '../platform/ipc';
import type { CommandHandlers } from '../registries/command-registry';
import { developerToolsAvailable } from './developer-tools';
import { openLink, resolveHref, type LinkToOpen } from './links';
import { announceScrollGestures } from './scroll-gestures';
import { UnloadProtocol } from './unload-protocol';

const TEXT_INPUT = [
  'webview',
  'textarea',
  'input:not([type])',
  ...['text', 'email', 'url', 'search', 'password', 'number', ''].map(
    type => `input[type="${type}"]`,
  ),
  '[contenteditable]',
  '[contenteditable] *',
].join(', ');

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
    this.followLinks();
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

const editingCommands: CommandHandlers = {
  'core:copy': ({ target }) =>
    isFrame(target) ? editFocused('copy') : document.execCommand('copy'),
  'core:cut': ({ target }) => (isFrame(target) ? editFocused('cut') : document.execCommand('cut')),
  'core:paste': () => editFocused('paste'),
  'core:paste-and-match-style': () => editFocused('pasteAndMatchStyle'),
  'core:undo': ({ target }) =>
    isTextInput(target) ? document.execCommand('undo') : hub().UndoRedoStore.undo(),
  'core:redo': ({ target }) =>
    isTextInput(target) ? document.execCommand('redo') : hub().UndoRedoStore.redo(),
  'core:select-all': ({ target }) =>
    isFrame(target) || isTextInput(target)
      ? editFocused('selectAll')
      : AppEnv.commands.dispatch('multiselect-list:select-all'),
};

function isFrame(target: EventTarget | null): boolean {
  return target instanceof HTMLIFrameElement;
}

function isTextInput(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(TEXT_INPUT);
}
