const SIGNATURE_DELIMITER = '-- ';

/**
 * Plain text with its paragraphs in one line each (RFC 3676). Programs that send "flowed" text break
 * long lines after a blank; shown as they stand, the lines would be ragged on every other width.
 */
export function unwrapFlowed(text: string, dropsSpaces: boolean): string {
  let result = '';
  let openDepth = -1;
  for (const line of text.split(/\r?\n/)) {
    const depth = /^>*/.exec(line)![0].length;
    // A blank in front protects a line that begins with ">", "From " or a blank.
    const content = line.slice(line[depth] === ' ' ? depth + 1 : depth);
    const isSignature = content === SIGNATURE_DELIMITER;
    const continues = openDepth === depth && !isSignature;
    if (!continues) result += `${result && '\n'}${'>'.repeat(depth)}${depth > 0 ? ' ' : ''}`;
    const isOpen = content.endsWith(' ') && !isSignature;
    result += isOpen && dropsSpaces ? content.slice(0, -1) : content;
    openDepth = isOpen ? depth : -1;
  }
  return result;
}
