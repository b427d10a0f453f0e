/** Strings as Sieve scripts and the servers that keep them write them. */
export const QUOTED_STRING = /"((?:[^"\\]|\\[^])*)"/;
const AT_START = new RegExp(`^${QUOTED_STRING.source}`);

export function quoted(text: string): string {
  return `"${text.replace(/["\\]/g, '\\$&')}"`;
}

/** From between the quotes. */
export function withoutEscapes(text: string): string {
  return text.replace(/\\([^])/g, '$1');
}

/** The string that a line begins with, and what follows it. Null when it begins with none. */
export function parseQuoted(line: string): { value: string; rest: string } | null {
  const found = AT_START.exec(line);
  return found && { value: withoutEscapes(found[1]!), rest: line.slice(found[0].length) };
}
