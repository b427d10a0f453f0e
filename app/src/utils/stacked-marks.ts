/** More than any language needs, and few enough to be drawn at once. */
const MOST_MARKS = 20;

/**
 * Accents, the colours of faces and hands, and a vowel of Thai and Lao that counts as a letter: all that is drawn upon
 * the letter before it.
 */
const SIGNS = String.raw`\p{M}\p{Emoji_Modifier}\u0e33\u0eb3`;
const MARK = `[${SIGNS}]`;
/** What parts marks in the text, but not in the drawing. */
const BETWEEN = String.raw`(?:<[^<>]*>|\p{Cf})*`;

const IS_STACKED = new RegExp(`(?:${MARK}${BETWEEN}){${MOST_MARKS + 1}}`, 'u');
const PIECES = new RegExp(String.raw`(${MARK}+)|<[^<>]*>|<|[^<\p{Cf}${SIGNS}]+`, 'gu');

/**
 * A text or clean HTML with no more marks upon one letter than a language could want. The time that
 * Chromium takes to lay them out grows with their square, and some ten thousands end the window.
 */
export function withoutStackedMarks(text: string): string {
  if (!IS_STACKED.test(text)) return text;
  let marks = 0;
  return text.replace(PIECES, (piece, run?: string) => {
    if (run === undefined) {
      // One that begins no tag stands in a style sheet, and would begin one if it lost the marks behind it.
      if (piece === '<' || !piece.startsWith('<')) marks = 0;
      return piece;
    }
    const kept = [...run].slice(0, Math.max(0, MOST_MARKS - marks)).join('');
    marks += run.length;
    return kept;
  });
}
