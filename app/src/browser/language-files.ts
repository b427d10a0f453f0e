import { readFileSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { systemLocale as currentSystemLocale } from '../../../host/system-locale';
import { valueForKeyPath } from '../config/key-paths';
import { automaticLocale, languageFilesOf } from '../intl/locales';
import type { InterfaceLanguages, Translations } from '../platform/app-boot';
import { storedSettings } from './stored-settings';

/** The translations that come with the program: `lang/<code>.json`, English text to translation. */
export class LanguageFiles {
  private readonly folder: string;
  private readonly codes: readonly string[];
  private readonly texts = new Map<string, Translations>();

  constructor(
    resourcePath: string,
    private readonly systemLocale = currentSystemLocale(),
  ) {
    this.folder = join(resourcePath, 'lang');
    this.codes = readdirSync(this.folder)
      .filter(name => name.endsWith('.json'))
      .map(name => basename(name, '.json'))
      .sort();
  }

  /** All that a process needs for its choice, with the texts that it will come to. */
  languagesFor(chosen: unknown): InterfaceLanguages {
    const { systemLocale, codes } = this;
    const choice = typeof chosen === 'string' ? chosen : '';
    const files = languageFilesOf(choice || automaticLocale(systemLocale));
    const texts = files.filter(code => codes.includes(code)).map(code => [code, this.read(code)]);
    return { systemLocale, chosen: choice, codes, texts: Object.fromEntries(texts) };
  }

  private read(code: string): Translations {
    let texts = this.texts.get(code);
    if (!texts) {
      const all: Translations = JSON.parse(readFileSync(join(this.folder, `${code}.json`), 'utf8'));
      texts = code === 'en' ? withoutUnchanged(all) : all;
      this.texts.set(code, texts);
    }
    return texts;
  }
}

/** English has hardly any other, and every window waits for them. */
function withoutUnchanged(texts: Translations): Translations {
  return Object.fromEntries(Object.entries(texts).filter(([text, shown]) => text !== shown));
}

/** The program's first texts are shown before its settings are loaded. */
export function chosenLanguage(configDirPath: string): unknown {
  return valueForKeyPath(storedSettings(configDirPath), 'core.intl.language');
}
