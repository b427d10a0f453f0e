/** Language, script and country. */
const START = /^[a-z]{2,3}(?:[-_][a-z]{4})?(?:[-_](?:[a-z]{2}|\d{3}))?(?![a-z\d])/i;

/**
 * Systems and browsers also name languages in ways that the web engine refuses, such as "en-US@posix": whoever asked it
 * for a date in one of these would fail.
 */
export function validLanguage(tag: string): string {
  const start = START.exec(tag)?.[0].replaceAll('_', '-') ?? '';
  return [tag, start].find(isValid) ?? 'en-US';
}

function isValid(tag: string): boolean {
  try {
    return Intl.getCanonicalLocales(tag).length > 0;
  } catch {
    return false;
  }
}
