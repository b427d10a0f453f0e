import { isMac } from '../../../platform';
import table from '../emoji-name-to-image-table.json';

const imagesByName: Readonly<Record<string, string>> = table;

let allNames: readonly string[] | null = null;

export const getAllEmojiNames = () => (allNames ??= Object.keys(imagesByName).sort());

export const getEmojiSuggestions = (word: string) =>
  getAllEmojiNames().filter(name => name.startsWith(word));

export const searchEmojiNames = (word: string) =>
  getAllEmojiNames().filter(name => name.includes(word));

export function getEmojiImagePath(name: string): string {
  return `images/composer-emoji/${isMac() ? 'apple' : 'twitter'}/${imagesByName[name]}`;
}

/** The character itself: pictures are named by its code points. A name that nobody knows stays. */
export function characterOf(name: string): string {
  const image = Object.hasOwn(imagesByName, name) ? imagesByName[name] : undefined;
  if (!image) return `:${name}:`;
  const codes = image.replace('.png', '').split('-');
  return String.fromCodePoint(...codes.map(code => parseInt(code, 16)));
}
