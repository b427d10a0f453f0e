import { localized } from '../intl';
import { appBoot } from '../platform/app-boot';
import { getPlatform } from '../platform/current-platform';
import { readTextFile, watchFile } from '../platform/text-files';
import { Disposable } from '../utils/disposable';
import { CommandKeys } from './command-keys';
import { KeymapFile } from './keymap-file';
import { mergedBindings, withoutUnexpectedQuit } from './merged-bindings';

/** Settings of an earlier version name this template otherwise. */
const FORMER_TEMPLATE_NAMES: Readonly<Record<string, string>> = {
  GoogleInbox: 'Inbox by Gmail',
};

const TEMPLATE_PATH = /^templates\/(.+)\.json$/;

const TELL_AFTER_MS = 3000;

interface KeymapManagerOptions {
  readonly configDirPath: string;
  readonly resourcePath: string;
}

/**
 * Binds keystrokes to commands: those that come with the program and its packages, the template that
 * the person has chosen, and in place of all these what the person has written down.
 */
export class KeymapManager extends CommandKeys {
  private files: readonly KeymapFile[] = [];
  private readonly userFile: KeymapFile;
  private telling: ReturnType<typeof setTimeout> | undefined;
  private template: Disposable | null = null;
  private templateObservation: Disposable | null = null;

  constructor(private readonly options: KeymapManagerOptions) {
    super();
    this.userFile = new KeymapFile(this.getUserKeymapPath());
  }

  loadKeymaps(): void {
    this.loadShipped('base');
    this.loadShipped(`base-${getPlatform()}`);
    this.templateObservation?.dispose();
    this.templateObservation = AppEnv.config.observe('core.keymapTemplate', () =>
      this.loadTemplate(),
    );
    const { userKeymap } = appBoot();
    if (userKeymap !== null) this.userFile.read(userKeymap);
    this.keymapCacheInvalidated();
    void this.watchUserFile();
  }

  /** Adds a package's file. Disposing takes it away again. */
  loadKeymap(path: string, text: string): Disposable {
    const file = new KeymapFile(path);
    file.read(text);
    this.files = [...this.files, file];
    this.keymapCacheInvalidated();
    return new Disposable(() => {
      this.files = this.files.filter(other => other !== file);
      this.keymapCacheInvalidated();
    });
  }

  keymapCacheInvalidated(): void {
    const shipped = mergedBindings(this.files.map(file => file.bindings));
    this.use(withoutUnexpectedQuit({ ...shipped, ...this.userFile.bindings }));
  }

  /** What the person can choose between in `core.keymapTemplate`. */
  getTemplateNames(): string[] {
    const names = Object.keys(appBoot().keymaps).map(path => TEMPLATE_PATH.exec(path)?.[1]);
    return names.filter(name => name !== undefined).sort();
  }

  getUserKeymapPath(): string {
    return `${this.options.configDirPath}/keymap.json`;
  }

  /** For a moment in which a keystroke is recorded, and must do nothing else. */
  suspendAllKeymaps(): void {
    AppEnv.menu.sendToBrowserProcess(AppEnv.menu.template, {});
    this.keys.isSuspended = true;
  }

  resumeAllKeymaps(): void {
    AppEnv.menu.update();
    this.keys.isSuspended = false;
  }

  private loadTemplate() {
    this.template?.dispose();
    this.template = null;
    const chosen = AppEnv.config.get('core.keymapTemplate');
    if (!chosen) return;
    this.template = this.loadShipped(`templates/${FORMER_TEMPLATE_NAMES[chosen] ?? chosen}`);
  }

  private loadShipped(name: string): Disposable {
    const text = appBoot().keymaps[`${name}.json`] ?? '{}';
    return this.loadKeymap(`${this.options.resourcePath}/keymaps/${name}.json`, text);
  }

  private async watchUserFile() {
    const { path } = this.userFile;
    try {
      await watchFile(path, () => void this.reloadUserFile());
    } catch (error) {
      console.warn(`Unable to watch your keymap file for changes: ${error}`);
    }
    // It may have changed since the page began to load.
    await this.reloadUserFile();
  }

  /** Not before an editor has had time to write the rest. */
  private tellOfFailureSoon() {
    clearTimeout(this.telling);
    if (!this.userFile.failure || !AppEnv.isMainWindow()) return;
    this.telling = setTimeout(() => {
      const { path, failure } = this.userFile;
      if (!failure) return;
      void AppEnv.showErrorDialog({
        title: localized('Your own shortcuts don’t work'),
        message: localized('The file %@ could not be read. %@', path, failure.message),
      });
    }, TELL_AFTER_MS);
  }

  private async reloadUserFile() {
    try {
      this.userFile.read(await readTextFile(this.userFile.path));
    } catch (error) {
      if ((error as { code?: string }).code === 'ENOENT') return;
      console.error(`${this.userFile.path} could not be read`, error);
    }
    this.keymapCacheInvalidated();
    this.tellOfFailureSoon();
  }
}
