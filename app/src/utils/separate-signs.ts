/** Chinese and Japanese, which put no blanks between words. */
const SIGN = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}]/gu;

/**
 * Puts blanks around each sign of such a script. The search takes what stands between blanks for a
 * word, so it would know a whole sentence only by its beginning. Signs that follow each other are a
 * phrase then, like words.
 */
export function separateSigns(text: string): string {
  return text.replace(SIGN, ' $& ');
}
