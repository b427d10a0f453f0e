import { validLanguage } from '../app/src/platform/valid-language';

/** The language of the desktop, as a language tag such as "de-AT". */
export function systemLocale(environment: NodeJS.ProcessEnv = process.env): string {
  // To ask the formats of dates would take many times longer, and Chromium is waiting.
  const { locale } = new Intl.PluralRules().resolvedOptions();
  // An empty variable says nothing and the next one counts, but Node stops there.
  if (locale !== 'und') return validLanguage(locale);
  const { LC_ALL, LC_MESSAGES, LANG } = environment;
  const [name = ''] = (LC_ALL || LC_MESSAGES || LANG || '').split(/[.@]/);
  return /^[a-z]{2,3}(_[A-Z]{2})?$/.test(name) ? name.replace('_', '-') : 'en-US';
}

/** The country whose dates and weeks the person has chosen, such as "FR", also beside another language. */
export function countryOfDates(environment: NodeJS.ProcessEnv = process.env): string {
  const { LC_ALL, LC_TIME, LANG } = environment;
  return /^[a-z]+_([A-Z]{2})\b/.exec(LC_ALL || LC_TIME || LANG || '')?.[1] ?? '';
}
