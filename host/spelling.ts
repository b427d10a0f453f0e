import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { ChromiumPage } from './chromium-page';
import { watchPath } from './files/file-watch';

const SETTINGS_PAGE = 'chrome://settings/languages';
/** Words to learn come in rows, and a page takes a moment to open. */
const CLOSE_AFTER_MS = 5000;
const LONGEST_WAIT = 20_000;

/** Those that Chromium knows a dictionary for. */
export const SPELLING_LANGUAGES = (
  'af bg ca cs cy da de el en en-AU en-CA en-GB en-US es es-419 es-AR es-ES es-MX es-US et fa fo fr gl ' +
  'he hi hr hu hy id it ko lt lv nb nl pl pt pt-BR pt-PT ro ru sh sk sl sq sr sv ta tg tr uk vi'
).split(' ');

interface SpellingSurroundings {
  readonly profilePath: string;
  /** Opens one of Chromium's own pages where nobody sees it. */
  openHidden(address: string): Promise<ChromiumPage>;
  log(message: string, error?: unknown): void;
}

/** Chromium's spell checker. It can only be changed from Chromium's own settings page. */
export class Spelling {
  /** One after the other, in the order of the requests. */
  private work: Promise<unknown> = Promise.resolve();
  private language: string | undefined;
  private page: ChromiumPage | null = null;
  private closing: NodeJS.Timeout | undefined;
  private stopWatching: (() => void) | undefined;

  constructor(private readonly surroundings: SpellingSurroundings) {}

  /** Every window asks for the same one. */
  checkLanguage(language: string): Promise<void> {
    this.stopWatching ??= this.keepTextsHere();
    return this.next(async () => {
      this.language ??= await storedLanguage(this.surroundings.profilePath);
      if (language === this.language) return;
      const all = text(language ? [language] : []);
      await this.call(`settingsPrivate.setPref('spellcheck.dictionaries', ${all})`);
      this.language = language;
    });
  }

  learnWord(word: string): Promise<void> {
    return this.next(() => this.call(`languageSettingsPrivate.addSpellcheckWord(${text(word)})`));
  }

  unlearnWord(word: string): Promise<void> {
    return this.next(() =>
      this.call(`languageSettingsPrivate.removeSpellcheckWord(${text(word)})`),
    );
  }

  end(): void {
    this.stopWatching?.();
  }

  /**
   * Turns off again what Chromium's menu of text fields offers: to have all that is typed checked by its
   * maker. Nothing tells of that but the file of its settings.
   */
  private keepTextsHere() {
    const path = preferencesIn(this.surroundings.profilePath);
    return watchPath(path, async () => {
      const preferences = await storedPreferences(path);
      if (!preferences?.spellcheck?.use_spelling_service) return;
      await this.next(() =>
        this.call(`settingsPrivate.setPref('spellcheck.use_spelling_service', false)`),
      ).catch(error =>
        this.surroundings.log('What is typed may go to the maker of Chromium', error),
      );
    });
  }

  private next(act: () => Promise<void>): Promise<void> {
    const done = this.work.then(act);
    this.work = done.catch(() => {});
    return done;
  }

  private async call(operation: string) {
    clearTimeout(this.closing);
    const page = (this.page ??= await this.openPage());
    await page.evaluate(`chrome.${operation}`);
    this.closing = globalThis.setTimeout(() => {
      this.page = null;
      void page.close();
    }, CLOSE_AFTER_MS);
    this.closing.unref();
  }

  private async openPage(): Promise<ChromiumPage> {
    const page = await this.surroundings.openHidden(SETTINGS_PAGE);
    page.once('gone', () => {
      if (this.page === page) this.page = null;
    });
    // What we need is there long before the page has drawn itself.
    const isReady = () => page.evaluate(`Boolean(chrome.settingsPrivate)`).catch(() => false);
    for (const deadline = Date.now() + LONGEST_WAIT; !(await isReady()); await setTimeout(50)) {
      if (Date.now() < deadline) continue;
      void page.close();
      throw new Error('Chromium does not open its settings');
    }
    return page;
  }
}

const text = (value: unknown) => JSON.stringify(value);

/** What Chromium was told in an earlier run. */
async function storedLanguage(profilePath: string): Promise<string> {
  const preferences = await storedPreferences(preferencesIn(profilePath));
  return preferences?.spellcheck?.dictionaries?.join() ?? '';
}

const preferencesIn = (profilePath: string) => join(profilePath, 'Default', 'Preferences');

interface StoredPreferences {
  readonly spellcheck?: {
    readonly dictionaries?: readonly string[];
    readonly use_spelling_service?: boolean;
  };
}

async function storedPreferences(path: string): Promise<StoredPreferences | null> {
  return readFile(path, 'utf8')
    .then(JSON.parse)
    .catch(() => null);
}
