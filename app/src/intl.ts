import { LANG_NAMES } from './intl/language-names';
import {
  automaticLocale,
  languageFilesOf,
  primaryLanguage,
  RTL_LANGS,
  VERIFIED_LANGS,
} from './intl/locales';
import { piecesIn, textIn } from './intl/text-in-language';
import { appBoot, type InterfaceLanguages, type Translations } from './platform/app-boot';
import { hostOfWindow } from './platform/current-platform';
import { systemLocale } from './platform/system-language';
import { validLanguage } from './platform/valid-language';

let installed: InterfaceLanguages = { systemLocale: 'en-US', chosen: '', codes: [], texts: {} };
let locale: string | null = null;
/** What people get who choose no language. */
let automatic = 'en-US';
let translations: ReadonlyMap<string, string> = new Map();

/** Whether the interface runs from right to left. To be read when it is needed. */
export let isRTL = false;

/** Chooses the language of this process. Called once, before any text is shown. */
export function initializeLocalization(languages: InterfaceLanguages = languagesOfWindow()): void {
  installed = languages;
  automatic = automaticLocale(languages.systemLocale);
  locale = languages.chosen || automatic;
  const files = languageFilesOf(locale).filter(code => Object.hasOwn(languages.texts, code));
  translations = merged(files.map(code => languages.texts[code]!));
  const primary = primaryLanguage(locale);
  isRTL = files.includes(primary) && RTL_LANGS.includes(primary);
}

/**
 * The browser build cannot list the languages that it has.
 *
 * @param automaticLanguage which of them it takes by itself
 */
export function seedBrowserLangs(codes: readonly string[], automaticLanguage = automatic): void {
  installed = { ...installed, codes: [...new Set([...installed.codes, ...codes])] };
  automatic = automaticLanguage;
}

/** Installs texts that the browser build has fetched. */
export function applyBrowserLocalizations(
  chosenLocale: string | null | undefined,
  base?: Translations | null,
  regional?: Translations | null,
): void {
  locale = chosenLocale || 'en-US';
  translations = merged([base ?? {}, regional ?? {}]);
  isRTL = RTL_LANGS.includes(primaryLanguage(locale));
}

/** As dates and numbers take it, "es-419" for one. Null before the language has been chosen. */
export function getCurrentLocale(): string | null {
  return locale && validLanguage(locale);
}

/**
 * The text in the interface's language, with `%@` or `%1$@` replaced by the values. With values it is
 * only for the screen: from right to left it holds invisible signs, which don't belong into mail,
 * files or comparisons.
 */
export function localized(en: string, ...values: readonly (string | number)[]): string {
  return textIn({ translations, isRTL }, en, values);
}

/** The label of what follows it. Some languages have a wider colon, or a blank in front. */
export const withColon = (label: string) => localized('%@:', label);

/** For what goes on, or asks for more. Languages have dots of their own, some with a blank in front. */
export const withDots = (label: string) => localized('%@...', label);

/**
 * The translation cut at its placeholders: texts, and in between the positions of the values that
 * belong there.
 */
export function translatedPieces(en: string): (string | number)[] {
  return piecesIn({ translations, isRTL }, en);
}

export interface Language {
  readonly key: string;
  readonly name: string;
}

export interface AvailableLanguages {
  readonly current: Language;
  /** What the system's language leads to. */
  readonly automatic: Language;
  readonly verified: readonly Language[];
  readonly experimental: readonly Language[];
}

export function getAvailableLanguages(): AvailableLanguages {
  if (!locale) throw new Error('getAvailableLanguages - the language has not been chosen yet');
  const entry = (key: string) => ({ key, name: languageName(key) ?? key });
  const entryOfLocale = (code: string) => entry(languageName(code) ? code : primaryLanguage(code));
  return {
    current: entryOfLocale(locale),
    automatic: entryOfLocale(automatic),
    verified: VERIFIED_LANGS.map(entry),
    experimental: installed.codes.filter(code => !VERIFIED_LANGS.includes(code)).map(entry),
  };
}

/** Whether the program has texts in this language. */
export function hasLanguage(code: string): boolean {
  return textFilesOf(code).length > 0;
}

/** Whether other texts would show after a restart with this choice; "" stands for the system's. */
export function leadsToOtherTexts(chosen: string): boolean {
  return textFilesOf(chosen || automatic).join() !== textFilesOf(locale ?? '').join();
}

function textFilesOf(code: string): readonly string[] {
  return languageFilesOf(code).filter(file => installed.codes.includes(file));
}

function languageName(code: string): string | undefined {
  return Object.hasOwn(LANG_NAMES, code) ? LANG_NAMES[code] : undefined;
}

function languagesOfWindow(): InterfaceLanguages {
  if (hostOfWindow()) return appBoot().languages;
  return { ...installed, systemLocale };
}

/** Of several translations of a text the last one wins. */
function merged(tables: readonly Translations[]): ReadonlyMap<string, string> {
  return new Map(tables.flatMap(table => Object.entries(table)));
}
