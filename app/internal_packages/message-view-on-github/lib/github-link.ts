const LINE_ENDS = /[\n\r\u2028\u2029]/;
const ADDRESSES = /href=['"]([^'"]*)['"]/gi;

/** What stands behind the address of the link that is meant, in this order. */
const WORDS = ['view', 'it', 'on', 'github', '/a>'];

/**
 * The address behind "view it on GitHub" in the markup of a notification. Strangers may have written
 * that, so each line is read once: an expression for the whole would try all combinations of its words.
 */
export function githubLinkIn(html: string): string | null {
  for (const line of html.split(LINE_ENDS)) {
    const start = line.search(/<a/i);
    if (start === -1) continue;
    for (const { 0: text, 1: address, index } of line.slice(start).matchAll(ADDRESSES)) {
      if (!isOnGithub(address!)) continue;
      if (hasWordsAfter(line, start + index + text.length)) return address!;
      // Those that follow have even less behind them.
      break;
    }
  }
  return null;
}

function isOnGithub(address: string): boolean {
  return /^https?:\/\/./i.test(address) && /(^|\.)github\.com$/.test(hostOf(address));
}

function hostOf(address: string): string {
  return URL.parse(address)?.hostname ?? '';
}

function hasWordsAfter(line: string, position: number): boolean {
  return WORDS.every(word => {
    const pattern = new RegExp(word, 'gi');
    pattern.lastIndex = position;
    const isThere = pattern.test(line);
    position = pattern.lastIndex;
    return isThere;
  });
}
