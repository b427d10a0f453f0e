const ARABIC_AND_PERSIAN = /[\u0660-\u0669\u06f0-\u06f9]/g;

/** Persian keyboards have no other digits than their own. */
export const withoutArabicDigits = (text: string): string =>
  text.replace(ARABIC_AND_PERSIAN, digit => String(digit.charCodeAt(0) & 15));

/** Japanese input methods write wide digits. */
export const withLatinDigits = (text: string): string =>
  withoutArabicDigits(text.normalize('NFKC'));
