/*
 * Checks which tag is left of a system's name for a language.
 */
import { expect, it } from 'vitest';
import { validLanguage } from './valid-language';

it.each([
  ['en-US@posix', 'en-US'],
  ['de_AT', 'de-AT'],
  ['de-DE-x-lvariant-euro', 'de-DE'],
  ['zh_Hant_TW.UTF-8', 'zh-Hant-TW'],
  ['ca-ES-valencia', 'ca-ES-valencia'],
  ['es-419', 'es-419'],
  ['C', 'en-US'],
  ['*', 'en-US'],
  ['', 'en-US'],
])('takes %j for %s', (tag, language) => {
  expect(validLanguage(tag)).toBe(language);
  // Guards the table itself: the expected tags must work for dates too.
  expect(() => new Intl.DateTimeFormat(language)).not.toThrow();
});
