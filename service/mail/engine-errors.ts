import { ERROR_TEXTS } from '../../app/src/drovan/error-strings';

const texts: Readonly<Record<string, string>> = ERROR_TEXTS;

/** The engine says what went wrong by a key, or in the server's own words. */
export function textOfError(error: string): string {
  return Object.hasOwn(texts, error) ? texts[error]!.replace(' %@', '') : error;
}
