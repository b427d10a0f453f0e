import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { HostDialogs } from '../../../host/contract';
import type { ConfigPersistence } from '../config/config-persistence';
import { setValueForKeyPath, splitKeyPath, type JSONObject } from '../config/key-paths';
import { announcement } from '../flux/announcement';
import { isHash } from '../flux/models/utils/plain-objects';
import { localized } from '../intl';
import type { SettingsState } from '../platform/app-boot';
import { atomicWriteFileSync } from './atomic-write';
import { prepareConfigurationFiles, resetConfigFile } from './configuration-files';

export interface ConfigPersistenceOptions {
  readonly configDirPath: string;
  readonly resourcePath: string;
  readonly dialogs: Pick<HostDialogs, 'messageBox'>;
  /** Ends the program: its user wants to mend the file first. */
  quit(): void;
}

/** What only the credential store may change. A page that could would lose everybody's passwords. */
export interface StoredCredentials {
  readonly credentials?: unknown;
  /** Earlier values that could not be decrypted, kept in case their key comes back. */
  readonly unreadableCredentials?: readonly unknown[];
}

const CREDENTIAL_KEYS = ['credentials', 'unreadableCredentials'] as const;
const WRITING_ATTEMPTS = 4;
/** After which a full disk may have room again. */
const TRY_AGAIN_AFTER_MS = 30_000;

type ChangeListener = (settings: JSONObject, sourceId?: number) => void;

/**
 * The owner of `config.json` and of the one settings object that all windows share. Every change is
 * told to everybody, and in the file, when the call that made it returns.
 */
export class ConfigPersistenceManager implements ConfigPersistence, SettingsState {
  readonly configFilePath: string;
  settings: JSONObject = {};
  revision = 0;
  /** The file is broken, and its user rather mends it by hand: nobody may write over it. */
  userWantsToPreserveErrors = false;
  private isSaved = true;
  private isAskingAboutSave = false;
  private nextTry: NodeJS.Timeout | undefined;
  private readonly changed = announcement<Parameters<ChangeListener>>();

  constructor(private readonly options: ConfigPersistenceOptions) {
    this.configFilePath = join(options.configDirPath, 'config.json');
    prepareConfigurationFiles(options);
  }

  /**
   * Reads the file, and asks what to do as long as that fails.
   *
   * @param fromTemplate gives the present file up first
   */
  async load(fromTemplate = false): Promise<void> {
    this.userWantsToPreserveErrors = false;
    try {
      if (fromTemplate) resetConfigFile(this.options);
      this.read();
    } catch (error) {
      const answer = await this.askAboutLoading(error as Error);
      if (answer === 'quit') {
        this.userWantsToPreserveErrors = true;
        this.options.quit();
        return;
      }
      await this.load(answer === 'reset');
    }
  }

  getRawValuesString(): string {
    if (Object.keys(this.settings).length === 0) {
      throw new Error('getRawValuesString - the settings are empty');
    }
    return JSON.stringify(this.settings);
  }

  /** @param sourceId the window that made the change, and need not be told of it */
  setRawValue(keyPath: string, value: unknown, sourceId?: number): void {
    if (!keyPath) throw new Error('keyPath must not be false-y!');
    const [firstKey] = splitKeyPath(keyPath);
    if (CREDENTIAL_KEYS.some(key => key === firstKey)) {
      throw new Error(`setRawValue - ${firstKey} belongs to the credential store`);
    }
    setValueForKeyPath(this.settings, keyPath, value);
    this.publish(sourceId);
  }

  /** @param revision of the settings that these were made from; refused when there are newer ones */
  setSettings(settings: JSONObject, sourceId?: number, revision = this.revision): boolean {
    if (revision !== this.revision) return false;
    this.replace({ ...settings, ...this.storedCredentials }, sourceId);
    return true;
  }

  setCredentials(stored: StoredCredentials): void {
    this.replace({ ...this.settings, ...stored });
  }

  onChange(listener: ChangeListener): () => void {
    return this.changed.listen(listener);
  }

  /** Whoever has made room on a full disk may quit before the next try. */
  saveLast(): void {
    if (!this.isSaved) this.save(true);
  }

  private get storedCredentials(): StoredCredentials {
    return Object.fromEntries(CREDENTIAL_KEYS.map(key => [key, this.settings[key]]));
  }

  private replace(settings: JSONObject, sourceId?: number) {
    const present = Object.entries(settings).filter(([, value]) => value !== undefined);
    this.settings = Object.fromEntries(present);
    this.publish(sourceId);
  }

  private publish(sourceId?: number) {
    this.revision++;
    this.changed(this.settings, sourceId);
    this.save();
  }

  private read() {
    const content = JSON.parse(readFileSync(this.configFilePath, 'utf8'));
    const settings = isHash(content) ? content['*'] : undefined;
    if (settings === undefined || settings === null) throw new Error('config json appears empty');
    if (!isHash(settings) || Object.keys(settings).length === 0) {
      throw new Error('the settings in it are empty');
    }
    this.settings = settings;
    this.revision++;
    this.changed(settings);
  }

  /** @param isQuiet when the person knows that it did not work before */
  private save(isQuiet = false) {
    clearTimeout(this.nextTry);
    if (this.userWantsToPreserveErrors) return;
    this.isSaved = false;
    const text = JSON.stringify({ '*': this.settings }, null, 2);
    for (let attempt = 1; ; attempt++) {
      try {
        atomicWriteFileSync(this.configFilePath, text);
        this.isSaved = true;
        return;
      } catch (error) {
        if (attempt < WRITING_ATTEMPTS) continue;
        if (isQuiet) this.tryAgainLater();
        else void this.askAboutSaving(error as Error);
        return;
      }
    }
  }

  private async askAboutLoading(error: Error): Promise<'quit' | 'retry' | 'reset'> {
    const path = this.configFilePath;
    const advice =
      error instanceof SyntaxError
        ? `The file ${path} has incorrect JSON formatting or is empty. Fix the formatting to resolve this error, or reset your settings to continue using Quenby.`
        : `We were unable to read the file ${path}. Make sure you have permissions to access this file, and check that the file is not open or being edited and try again.`;
    const { response } = await this.options.dialogs.messageBox({
      type: 'error',
      message: localized('Failed to load "%@"', basename(path)),
      detail: `${localized('Failed to load config.json: %@', error.message)}\n\n${advice}`,
      buttons: [localized('Quit'), localized('Try Again'), localized('Reset Configuration')],
      defaultId: 0,
      cancelId: 0,
    });
    if (response === 1) return 'retry';
    return response === 2 ? 'reset' : 'quit';
  }

  /** Changes go on meanwhile, and each is written with all before it as soon as that works again. */
  private async askAboutSaving(error: Error) {
    if (this.isAskingAboutSave) return;
    this.isAskingAboutSave = true;
    const path = this.configFilePath;
    const advice = `We were unable to save the file ${path}. Make sure you have permissions to access this file, and check that the file is not open or being edited and try again.`;
    const { response } = await this.options.dialogs.messageBox({
      type: 'error',
      message: localized('Failed to save "%@"', basename(path)),
      detail: `${localized('Failed to save config.json: %@', error.message)}\n\n${advice}`,
      buttons: [localized('Okay'), localized('Try Again')],
      defaultId: 0,
      cancelId: 0,
    });
    this.isAskingAboutSave = false;
    if (response === 1) this.save();
    else this.tryAgainLater();
  }

  /** What the person has changed would be the old one again after the next start. */
  private tryAgainLater() {
    this.nextTry = setTimeout(() => this.save(true), TRY_AGAIN_AFTER_MS);
    this.nextTry.unref();
  }
}
