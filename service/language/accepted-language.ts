import shippedLanguages from '../../app/web/languages.json';

/** Chinese is written in two ways, and the Spanish of America is another than that of Spain. */
const RELATED: readonly (readonly [RegExp, string])[] = [
  [/^zh-(.*-)?(hant|tw|hk|mo)\b/i, 'zh-TW'],
  [/^zh\b/i, 'zh-CN'],
  [/^es-(?!es\b)/i, 'es_419'],
];

/**
 * The language in which somebody gets the service's own pages.
 *
 * @param accepted as browsers tell it: "de-AT,de;q=0.9,en;q=0.8"
 */
export function languageFor(accepted: string): string {
  const wanted = accepted
    .split(',')
    .map(entry => {
      const [tag = '', quality] = entry.split(';').map(part => part.trim());
      return { tag, weight: quality ? Number(quality.slice('q='.length)) || 0 : 1 };
    })
    .filter(({ weight }) => weight > 0)
    .sort((one, other) => other.weight - one.weight);
  for (const { tag } of wanted) {
    const language = shippedFor(tag);
    if (language) return language;
  }
  return 'en';
}

function shippedFor(tag: string): string | undefined {
  const [, related] = RELATED.find(([pattern]) => pattern.test(tag)) ?? [];
  return [tag, related, tag.split('-')[0]].flatMap(
    name => shippedLanguages.find(code => isSame(code, name)) ?? [],
  )[0];
}

function isSame(code: string, name = ''): boolean {
  return code.replace('_', '-').toLowerCase() === name.replace('_', '-').toLowerCase();
}
