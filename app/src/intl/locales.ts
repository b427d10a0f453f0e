/** Languages whose texts speakers have checked, in the order in which they are offered. */
export const VERIFIED_LANGS: readonly string[] = [
  'en',
  'de',
  'es',
  'es_419',
  'fr',
  'ko',
  'pl',
  'ja',
  'zh-CN',
  'zh-TW',
  'pt',
  'pt-BR',
  'gl',
  'tr',
  'ru',
  'cs',
  'uk',
  'hu',
];

export const RTL_LANGS: readonly string[] = [
  'ae',
  'ar',
  'arc',
  'bcc',
  'bqi',
  'ckb',
  'dv',
  'fa',
  'glk',
  'he',
  'ku',
  'mzn',
  'nqo',
  'pnb',
  'ps',
  'sd',
  'ug',
  'ur',
  'yi',
];

/** "pt" of "pt-BR". */
export function primaryLanguage(locale: string): string {
  return locale.split('-')[0] || 'en';
}

/** The system's language, as long as we can rely on its texts. */
export function automaticLocale(systemLocale: string): string {
  const isVerified = [systemLocale, primaryLanguage(systemLocale)].some(code =>
    VERIFIED_LANGS.includes(code),
  );
  return isVerified ? systemLocale : 'en-US';
}

/** The files that a locale's texts are in; the later ones win. */
export function languageFilesOf(locale: string): readonly string[] {
  return [...new Set([primaryLanguage(locale), locale])];
}
