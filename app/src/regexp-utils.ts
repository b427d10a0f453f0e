/**
 * Text patterns that several features share. Every call gives a new pattern: a global one keeps its
 * place in the last text it searched, and the next search would begin there.
 */
import * as addresses from './patterns/addresses';
import * as markup from './patterns/markup';

export type { EmailPatternOptions, UrlPatternOptions } from './patterns/addresses';

/** Each as it is left out with `exclude`. */
const PUNCTUATION = [...'.,#!$%^&*;:{}=_~()@+?><`', ...['\\/', '\\-', '\\[', '\\]']];

/** @param exclude entries of the list; "/", "-", "[" and "]" with a backslash in front */
function punctuation({ exclude = [] }: { readonly exclude?: readonly string[] } = {}): RegExp {
  const characters = PUNCTUATION.filter(entry => !exclude.includes(entry));
  // All of them escaped: "^" would turn the meaning round if it came to stand first.
  return new RegExp(`[${characters.map(entry => `\\${entry.at(-1)}`).join('')}]`, 'g');
}

/** Also emoji that are drawn as plain text without a variation sign behind them, but no digits. */
const emojiRegex = () =>
  new RegExp('[\\p{RGI_Emoji}[\\p{Emoji}--[0-9#*]--\\p{Regional_Indicator}]]', 'gv');

/** The parameters in a function's source: within parentheses, or the one before an arrow. */
const functionArgs = () => /\(\s*([^)]+?)\s*\)|(\w+)\s?=>/;

/** Finds the characters that no file name may hold on every system. */
const illegalPathCharactersRegexp = () => /[\\/:|?*><"#]/g;

/** Where the names of folders and labels part into levels. */
const subcategorySplitRegex = () => /[./\\]/g;

export const RegExpUtils = {
  ...addresses,
  ...markup,
  punctuation,
  emojiRegex,
  functionArgs,
  illegalPathCharactersRegexp,
  subcategorySplitRegex,
};
