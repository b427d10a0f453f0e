import type { AppEnvironment, ErrorDialogOptions, ErrorMessage } from '../../global/app-env';
import { BrowserConfigPersistence } from '../../config/browser-config-persistence';
import { Config } from '../../config/config';
import { configSchema } from '../../config/config-schema';
import { builtForEnvironment } from '../../config/service-root';
import { useImageManifest } from '../../flux/models/utils/image-names';
import { hub } from '../../global/hub';
import { localized } from '../../intl';
import { BrowserKeymapManager } from '../../keymaps/browser-keymap-manager';
import { getPlatform } from '../../platform';
import type { OpenDialogOptions, SaveDialogOptions } from '../../platform/dialog-options';
import type { PrepareUnload } from '../../platform/host-page';
import { followTyping, showMessageBox } from '../../platform/message-box';
import { clickAfterSlips } from '../../platform/slipped-press';
import { refuseStrayFiles } from '../../platform/stray-files';
import { windowBridge } from '../../platform/window-bridge';
import { CommandRegistry } from '../../registries/command-registry';
import { followAttention } from '../../services/attention';
import { hasUnsavedForm } from '../../services/unsaved-forms';
import { Spellchecker } from '../../spellchecker';
import { StyleManager } from '../../style-manager';
import { Disposable } from '../../utils/disposable';
import { editingCommands } from '../editing-commands';
import { letEventsTellWhetherStopped } from '../event-propagation';
import { imageManifest } from '../image-manifest';
import type { WindowOptions } from '../load-settings';
import { dropUnmeantPresses } from '../second-press';
import { RememberingWindow } from '../window-state';
import { answerApplicationCommands } from './application-commands';
import { BrowserPackages } from './browser-packages';
import { BrowserThemes } from './browser-themes';
import { chooseFiles, type TakeFiles } from './choose-files';
import { isPageNeeded, prepareToLeave, reloadPage, unloading } from './page-leaving';
import { followWebLinks, openWebLink } from './web-links';

const RESOURCES = '/';
const WINDOW_STATE = 'quenby.windowstate.';
const SAVE_AFTER_MS = 400;

/**
 * The environment of the client as one web page: always the main window, without others, menus or a place
 * on a desktop.
 */
export class BrowserAppEnv extends RememberingWindow {
  readonly commands = new CommandRegistry();
  readonly keymaps = new BrowserKeymapManager();
  readonly styles = new StyleManager();
  readonly themes = new BrowserThemes();
  readonly packages = new BrowserPackages(RESOURCES);
  readonly spellchecker = Spellchecker;
  readonly config: Config;
  readonly errorLogger = {
    reportError: (error: unknown, extra: object = {}) =>
      console.error('[AppEnv.errorLogger.reportError]', error, extra),
    apiDebug() {},
  };
  /** The desktop shows its menu with the window. */
  readonly menu = {
    template: [],
    update() {},
    sendToBrowserProcess() {},
    add: () => new Disposable(null),
    onDidUpdate: () => new Disposable(null),
  };
  /** The hosted service runs the engines. */
  readonly drovanBridge = new Proxy(
    {
      forceRelaunchClient: () => this.reload(),
      // It stores mail with the stores, which need this environment.
      sendSyncMailNow: () => require('../../services/replica/mail-stream').connectWaitingStreams(),
    },
    { get: (known, name) => Reflect.get(known, name) ?? (() => {}) },
  );
  readonly windowEventHandler = { openLink: openWebLink };
  loadTime: number | null = null;
  bootComplete = false;
  private saving: ReturnType<typeof setTimeout> | undefined;

  /** The interface's language must be there: settings have titles. */
  constructor(personKey: string, appVersion = '0.0.0-web') {
    super({
      appVersion,
      configDirPath: `/quenby/${personKey}`,
      resourcePath: RESOURCES,
      devMode: false,
      safeMode: false,
      windowType: 'default',
      mainWindow: true,
      toolbar: true,
    });
    // Its many readers know the desktop's environment. They ask the bridges for what differs.
    globalThis.AppEnv = this as unknown as AppEnvironment;
    letEventsTellWhetherStopped();
    dropUnmeantPresses();
    followTyping();
    clickAfterSlips(window);
    document.body.classList.add(`platform-${getPlatform()}`);
    useImageManifest(imageManifest, getPlatform());
    this.config = new Config(new BrowserConfigPersistence(personKey), this.errorLogger.reportError);
    this.config.setSchema(undefined, schemaWithThreePanes());
    this.config.load();
    // The page's policy admits no other service than the one it was built for.
    const env = builtForEnvironment();
    if (env && this.config.get('env') !== env) this.config.set('env', env);
    try {
      this.keymaps.loadKeymaps();
    } catch (error) {
      console.error('[quenby] keymaps failed to load:', error);
    }
    this.commands.add(document.body, editingCommands);
    answerApplicationCommands();
    followWebLinks();
    refuseStrayFiles(window);
    this.followWindow();
  }

  override getWindowStateKey(): string {
    return WINDOW_STATE + this.getConfigDirPath().replace('/quenby/', '');
  }

  override storeColumnWidth(column: { id: string; width: number }): void {
    super.storeColumnWidth(column);
    this.saveSoon();
  }

  override storeThreadListVerticalHeight(height: number): void {
    super.storeThreadListVerticalHeight(height);
    this.saveSoon();
  }

  override saveWindowState(): void {
    clearTimeout(this.saving);
    try {
      super.saveWindowState();
    } catch (error) {
      console.error('[quenby] could not persist window state:', error);
    }
  }

  getCurrentWindow() {
    return windowBridge;
  }

  focus(): void {
    window.focus();
  }

  /** After everybody has saved what is being written. */
  reload(): void {
    void prepareToLeave().then(reloadPage);
  }

  onBeforeUnload(callback: PrepareUnload): Disposable {
    unloading.addUnloadCallback(callback);
    return new Disposable(() => this.removeUnloadCallback(callback));
  }

  onReadyToUnload(callback: () => void): void {
    unloading.addReadyToUnloadCallback(callback);
  }

  removeUnloadCallback(callback: PrepareUnload): void {
    unloading.removeUnloadCallback(callback);
  }

  onWindowPropsReceived(): Disposable {
    return new Disposable(null);
  }

  onUpdateAvailable(): Disposable {
    return new Disposable(null);
  }

  isVisible(): boolean {
    return !document.hidden;
  }

  displayWindow(): void {}
  show(): void {}
  center(): void {}
  setMinimumWidth(): void {}
  close(): void {}

  /** Drafts open over the page. */
  newWindow({ windowType, windowProps }: WindowOptions): void {
    const headerMessageId = windowProps?.headerMessageId;
    if (windowType === 'composer' && typeof headerMessageId === 'string') {
      // It draws with the stores, which need this environment.
      const { openComposerOverlay } = require('../../components/composer-overlay');
      openComposerOverlay(headerMessageId, windowProps);
    } else {
      console.warn('[AppEnv.newWindow] unsupported in browser:', windowType);
    }
  }

  reportError(error: unknown, extra: object = {}): void {
    console.error('[AppEnv.reportError]', error, extra);
  }

  async showErrorDialog(error: ErrorMessage, { detail }: ErrorDialogOptions = {}): Promise<void> {
    const { title = 'Quenby', message = '' } =
      typeof error === 'object' ? error : { message: String(error) };
    await showMessageBox({
      type: 'warning',
      message: title,
      detail: [message, detail].filter(Boolean).join('\n\n'),
      buttons: [localized('OK')],
      cancelId: 0,
    });
  }

  /** The page gets the files themselves: they have no path here. */
  showOpenDialog({ properties }: OpenDialogOptions, callback: TakeFiles): void {
    chooseFiles(properties?.includes('multiSelections') ?? false, callback);
  }

  /** The browser decides where files are saved, and asks by itself if the person wants it to. */
  showSaveDialog({ defaultPath }: SaveDialogOptions, callback: (path?: string) => void): void {
    callback(defaultPath || 'download');
  }

  private saveSoon(): void {
    clearTimeout(this.saving);
    this.saving = setTimeout(() => this.saveWindowState(), SAVE_AFTER_MS);
  }

  private followWindow(): void {
    followAttention();
    for (const [change, notice] of [
      ['focus', 'browser-window-focus'],
      ['blur', 'browser-window-blur'],
    ] as const) {
      window.addEventListener(change, () => {
        document.body.classList.toggle('is-blurred', change === 'blur');
        window.dispatchEvent(new Event(notice));
      });
    }
    window.addEventListener('beforeunload', event => {
      window.dispatchEvent(new Event('browser-window-blur'));
      if (!this.bootComplete || !isPageNeeded()) return;
      // It stores mail with the stores, which need this environment.
      const { hasUndeliveredMail } = require('../../services/replica/local-drafts');
      // Asked whether to leave, the person gives the draft time to be saved, and the message to leave.
      const isSaved = !hub().DraftStore.hasUnsavedChanges() && !hasUnsavedForm();
      if (!isSaved || hasUndeliveredMail()) event.preventDefault();
    });
    window.addEventListener('pagehide', () => this.saveWindowState());
    document.addEventListener('visibilitychange', () => {
      // Telephones end pages that are out of sight without a word.
      const notice = document.hidden ? 'browser-window-hide' : 'browser-window-show';
      window.dispatchEvent(new Event(notice));
      if (document.hidden) window.dispatchEvent(new Event('browser-window-blur'));
    });
  }
}

/** On a page there is room for all three, and nobody expects a list alone. */
function schemaWithThreePanes() {
  const schema = structuredClone(configSchema());
  schema.properties!.core!.properties!.workspace!.properties!.mode!.default = 'split';
  return schema;
}
