/*
 * Checks that an exact match beats the bare language, and that neither gives undefined.
 */
import { expect, it } from 'vitest';
import { offeredLanguage } from './spellchecker';

it.each([
  ['de-AT', ['en-US', 'de'], 'de'],
  ['pt-BR', ['pt', 'pt-BR'], 'pt-BR'],
  ['ga', ['en-US'], undefined],
])('for %s, %j offer %s', (wanted, offered, language) => {
  expect(offeredLanguage(wanted, offered)).toBe(language);
});
