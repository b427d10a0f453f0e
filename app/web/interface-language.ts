import { storedSettings } from '../src/config/browser-config-persistence';
import { applyBrowserLocalizations, initializeLocalization, seedBrowserLangs } from '../src/intl';
import { primaryLanguage } from '../src/intl/locales';
import type { Translations } from '../src/platform/app-boot';
import shippedLanguages from './languages.json';

/** Installs the texts of the person's language. Nothing may be shown, and no setting named, before that. */
export async function loadBrowserLocalization(personKey: string): Promise<void> {
  initializeLocalization();
  const automatic = languageOfBrowser();
  seedBrowserLangs(shippedLanguages, automatic);
  const chosen = chosenLanguage(personKey);
  tellService(chosen);
  const locale = chosen ?? automatic;
  const primary = primaryLanguage(locale);
  // Screen readers pronounce the page accordingly, and Chinese and Japanese letters differ by it.
  document.documentElement.lang = locale.replace('_', '-');
  if (primary === 'en') {
    applyBrowserLocalizations(locale);
    return;
  }
  const [base, regional] = await Promise.all([
    textsOf(primary),
    locale === primary ? null : textsOf(locale),
  ]);
  applyBrowserLocalizations(locale, base, regional);
}

/** Its own pages know only what the browser speaks. */
function tellService(chosen = ''): void {
  const lifetime = chosen ? '' : '; Max-Age=0';
  document.cookie = `quenby-language=${encodeURIComponent(chosen)}; Path=/; SameSite=Lax${lifetime}`;
}

function chosenLanguage(personKey: string): string | undefined {
  const settings = storedSettings(personKey);
  const { core = settings['*']?.core } = settings;
  return core?.intl?.language || undefined;
}

function languageOfBrowser(): string {
  const language = navigator.language || 'en-US';
  const isShipped = [language, primaryLanguage(language)].some(code =>
    shippedLanguages.includes(code),
  );
  return isShipped ? language : 'en-US';
}

async function textsOf(code: string): Promise<Translations | null> {
  if (!shippedLanguages.includes(code)) return null;
  try {
    const response = await fetch(`lang/${encodeURIComponent(code)}.json`);
    return response.ok ? await response.json() : null;
  } catch {
    return null;
  }
}
