import { storedSettings } from '../src/config/browser-config-persistence';
import { applyBrowserLocalizations, initializeLocalization, seedBrowserLangs } from '../src/intl';
import { primaryLanguage } from '../src/intl/locales';
import type { Translations } from '../src/platform/app-boot';
import { systemLocale } from '../src/platform/system-language';
import { storedIdentity } from '../src/services/hosted-service/stored-identity';
import shippedLanguages from './languages.json';

const COOKIE = 'quenby-language';

/** What has been fetched: the client mostly speaks the language of the cards before it. */
const known = new Map<string, Translations>();

/** Installs the texts for the cards that come before the client. Nothing may be shown before that. */
export async function loadFirstTexts(): Promise<void> {
  initializeLocalization();
  seedBrowserLangs(shippedLanguages, languageOfBrowser());
  const person = storedIdentity()?.emailAddress;
  await installTexts(person ? chosenLanguage(person) : languageToldToService());
}

/** Installs those of the person's language. No setting may be named before that. */
export async function loadBrowserLocalization(personKey: string): Promise<void> {
  const chosen = chosenLanguage(personKey);
  tellService(chosen);
  await installTexts(chosen);
}

async function installTexts(chosen: string | undefined): Promise<void> {
  const locale = chosen ?? languageOfBrowser();
  const primary = primaryLanguage(locale);
  // Screen readers pronounce the page accordingly, and Chinese and Japanese letters differ by it.
  document.documentElement.lang = locale.replace('_', '-');
  const [base, regional] =
    primary === 'en'
      ? []
      : await Promise.all([textsOf(primary), locale === primary ? null : textsOf(locale)]);
  applyBrowserLocalizations(locale, base, regional);
}

/** Its own pages know only what the browser speaks. */
function tellService(chosen = ''): void {
  const lifetime = chosen ? '' : '; Max-Age=0';
  document.cookie = `${COOKIE}=${encodeURIComponent(chosen)}; Path=/; SameSite=Lax${lifetime}`;
}

/** Of whoever was here last. The service's pages, to which the sign-in leads, go by it, too. */
function languageToldToService(): string | undefined {
  const cookies = document.cookie.split('; ');
  return shippedLanguages.find(code => cookies.includes(`${COOKIE}=${code}`));
}

function chosenLanguage(personKey: string): string | undefined {
  const settings = storedSettings(personKey);
  const { core = settings['*']?.core } = settings;
  return core?.intl?.language || undefined;
}

function languageOfBrowser(): string {
  const isShipped = [systemLocale, primaryLanguage(systemLocale)].some(code =>
    shippedLanguages.includes(code),
  );
  return isShipped ? systemLocale : 'en-US';
}

async function textsOf(code: string): Promise<Translations | null> {
  if (!shippedLanguages.includes(code)) return null;
  const texts = known.get(code);
  if (texts) return texts;
  try {
    const response = await fetch(`/lang/${encodeURIComponent(code)}.json`);
    if (!response.ok) return null;
    known.set(code, await response.json());
    return known.get(code)!;
  } catch {
    return null;
  }
}
