import { expect, it } from 'vitest';
import { languageFor } from './accepted-language';

it.each([
  ['de-AT,de;q=0.9,en;q=0.8', 'de'],
  ['en;q=0.5, fr;q=0.7', 'fr'],
  ['nl,pl;q=0.8', 'pl'], // we have no whole Dutch
  ['nl', 'en'],
  ['pt-BR', 'pt-BR'],
  ['pt-PT', 'pt'],
  ['es-ES', 'es'],
  ['es-MX', 'es_419'],
  ['es_419', 'es_419'], // as the client names it
  ['zh-Hant-HK', 'zh-TW'],
  ['zh', 'zh-CN'],
  ['*', 'en'],
  ['', 'en'],
])('takes %j for %s', (accepted, language) => {
  expect(languageFor(accepted)).toBe(language);
});

it('takes no longer for a header full of blanks', () => {
  const start = performance.now();
  expect(languageFor(`de${'\t'.repeat(100_000)}x`)).toBe('en');
  expect(performance.now() - start).toBeLessThan(500);
});
