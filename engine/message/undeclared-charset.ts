/** Letters of Russian charsets, where Western ones have accented letters: never so many in a row. */
const RUSSIAN_WORDS = /[\xa3\xa8\xb3\xb8\xc0-\xff]{4,}/g;
const OTHER_SIGNS = /[\x80-\xa2\xa4-\xa7\xa9-\xb2\xb4-\xb7\xb9-\xbf]/g;
const ENOUGH_TO_JUDGE = 10_000;

/**
 * The charset of bytes that are no UTF-8 and come with no charset that fits them, as much of the older
 * Russian mail. Capital and small letters lie the other way round in its two charsets, and most are small.
 */
export function likelyCharset(bytes: Buffer): 'koi8-r' | 'windows-1251' | 'windows-1252' {
  const text = bytes.toString('latin1', 0, ENOUGH_TO_JUDGE);
  const letters = (text.match(RUSSIAN_WORDS) ?? []).join('');
  // East Asian charsets use all these bytes alike.
  const others = text.match(OTHER_SIGNS)?.length ?? 0;
  if (letters === '' || others * 2 > letters.length) return 'windows-1252';
  const upperHalf = letters.replace(/[^\xe0-\xff]/g, '').length;
  return upperHalf * 2 >= letters.length ? 'windows-1251' : 'koi8-r';
}
