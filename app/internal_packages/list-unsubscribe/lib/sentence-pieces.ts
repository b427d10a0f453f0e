const LINE = /[^\n\r\u2028\u2029]+/g;

/**
 * Cuts a text behind the last sentence that ends in each of its lines. Empty when none does. Strangers
 * write the text, so each letter is looked at once.
 */
export function sentencePieces(text: string): readonly string[] {
  const pieces: string[] = [];
  let rest = 0;
  for (const { 0: line, index } of text.matchAll(LINE)) {
    const end = lastSentenceEnd(text, index, index + line.length);
    if (end === null) continue;
    if (index > rest) pieces.push(text.slice(rest, index));
    pieces.push(text.slice(index, end));
    rest = end;
  }
  if (pieces.length > 0 && rest < text.length) pieces.push(text.slice(rest));
  return pieces;
}

/** Where the text goes on after the sentence, the white space behind its mark included. */
function lastSentenceEnd(text: string, lineStart: number, lineEnd: number): number | null {
  for (let at = lineEnd - 1; at >= lineStart; at--) {
    if (!'.!?'.includes(text[at]!)) continue;
    if (at + 1 === text.length) return text.length;
    if (/\s/.test(text[at + 1]!)) return at + 2;
  }
  return null;
}
