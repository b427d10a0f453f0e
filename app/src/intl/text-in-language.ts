import { FORMER_WEB_DOMAIN, WEB_DOMAIN } from '../config/service-addresses';
import { withOwnDirection } from './own-direction';

/** The texts of a language. Code holds them in English, which is also the key to the others. */
export interface LanguageTexts {
  readonly translations: ReadonlyMap<string, string>;
  readonly isRTL: boolean;
}

const PLACEHOLDER = /%(?:(\d+)\$)?@/g;
/**
 * Only for translators: where English has one word for two things, "Archive [folder]" says which of them
 * is meant, and the plain "Archive" is what a button does.
 */
const REMARK = / \[[a-z ]+\]$/;

/** The text with `%@` or `%1$@` replaced by the values. */
export function textIn(
  texts: LanguageTexts,
  en: string,
  values: readonly (string | number)[],
): string {
  const text = translationOf(texts, en);
  return quenbyBranding(values.length === 0 ? text : filled(text, values, texts.isRTL));
}

/** The translation cut at its placeholders: texts, and in between the positions of the values. */
export function piecesIn(texts: LanguageTexts, en: string): (string | number)[] {
  const text = translationOf(texts, en);
  const pieces: (string | number)[] = [];
  let end = 0;
  let next = 0;
  for (const match of text.matchAll(PLACEHOLDER)) {
    pieces.push(quenbyBranding(text.slice(end, match.index)));
    pieces.push(match[1] ? Number(match[1]) - 1 : next++);
    end = match.index + match[0].length;
  }
  pieces.push(quenbyBranding(text.slice(end)));
  return pieces.filter(piece => piece !== '');
}

function translationOf({ translations }: LanguageTexts, en: string): string {
  // The language files were written when the product had another name.
  const formerText = (text: string) =>
    text.replaceAll('Quenby', 'Pellamy').replaceAll('quenby', 'pellamy');
  const entryFor = (text: string) => translations.get(text) ?? translations.get(formerText(text));
  const plain = en.replace(REMARK, '');
  return entryFor(en) ?? entryFor(plain) ?? plain;
}

function filled(text: string, values: readonly (string | number)[], isRTL: boolean): string {
  const isPositional = text.includes('%1$@');
  const used = new Set<string>();
  let next = 0;
  return text.replace(PLACEHOLDER, (placeholder, position?: string) => {
    if (isPositional !== Boolean(position) || used.has(placeholder)) return placeholder;
    if (position) used.add(placeholder);
    const value = values[position ? Number(position) - 1 : next++];
    if (value === undefined) return placeholder;
    return isRTL ? withOwnDirection(String(value)) : String(value);
  });
}

/** Gives the product its present name, also where a translator or a server wrote the former one. */
function quenbyBranding(text: string): string {
  return text
    .replaceAll(FORMER_WEB_DOMAIN, WEB_DOMAIN)
    .replaceAll('Pellamy Pro', 'Quenby')
    .replaceAll('Pellamy Basic', 'Quenby')
    .replaceAll('Pellamy', 'Quenby')
    .replaceAll('pellamy', 'quenby');
}
