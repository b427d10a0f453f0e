import { AsyncLocalStorage } from 'node:async_hooks';
import { readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { fileURLToPath } from 'node:url';
import { primaryLanguage, RTL_LANGS } from '../../app/src/intl/locales';
import { textIn, type LanguageTexts } from '../../app/src/intl/text-in-language';
import { cookieOf } from '../http/cookies';
import { languageFor } from './accepted-language';

/** The client's own texts, as the build leaves them beside this program. */
const FOLDER = fileURLToPath(new URL('./lang/', import.meta.url));

interface Language extends LanguageTexts {
  readonly code: string;
}

const ENGLISH: Language = { code: 'en', translations: new Map(), isRTL: false };
const known = new Map([[ENGLISH.code, ENGLISH]]);

/** The language of whoever waits for the answer. Commands have nobody of that kind. */
const spoken = new AsyncLocalStorage<string>();

/** Everything that `act` says, now or later, is in the language of whoever has sent the request. */
export function inLanguageOf<Result>(request: IncomingMessage, act: () => Result): Result {
  // The client leaves the one that the person has chosen there.
  const chosen = cookieOf(request, 'quenby-language');
  const accepted = request.headers['accept-language'] ?? '';
  return spoken.run(languageFor(chosen ? `${chosen},${accepted}` : accepted), act);
}

/** As the client's function of this name, whose translations it uses. */
export function localized(en: string, ...values: readonly (string | number)[]): string {
  return textIn(currentLanguage(), en, values);
}

/** For the page as a whole. */
export function languageAttributes(): { readonly lang: string; readonly dir: 'ltr' | 'rtl' } {
  const { code, isRTL } = currentLanguage();
  return { lang: code.replace('_', '-'), dir: isRTL ? 'rtl' : 'ltr' };
}

function currentLanguage(): Language {
  const code = spoken.getStore() ?? ENGLISH.code;
  let language = known.get(code);
  if (!language) {
    language = read(code);
    known.set(code, language);
  }
  return language;
}

function read(code: string): Language {
  try {
    const texts: Record<string, string> = JSON.parse(readFileSync(`${FOLDER}${code}.json`, 'utf8'));
    const isRTL = RTL_LANGS.includes(primaryLanguage(code));
    return { code, translations: new Map(Object.entries(texts)), isRTL };
  } catch (error) {
    // The program is being built anew: English will do.
    console.error(`The texts in ${code} cannot be read:`, error);
    return ENGLISH;
  }
}
