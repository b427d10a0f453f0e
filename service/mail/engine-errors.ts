import { ERROR_TEXTS } from '../../app/src/drovan/error-strings';
import { localized } from '../language/localized';

const texts: Readonly<Record<string, string>> = ERROR_TEXTS;

/** The engine says what went wrong by a key, or in the server's own words. */
export function textOfError(error: string): string {
  const textOf = (line: string) =>
    Object.hasOwn(texts, line) ? localized(texts[line]!, '').trim() : line;
  return error.split('\n').map(textOf).join('\n');
}
