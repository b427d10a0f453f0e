const ARABIC_AND_PERSIAN = /[\u0660-\u0669\u06f0-\u06f9]/g;

/** Persian keyboards have no other digits than their own, and Japanese input methods write wide ones. */
export const withLatinDigits = (text: string): string =>
  text.normalize('NFKC').replace(ARABIC_AND_PERSIAN, digit => String(digit.charCodeAt(0) & 15));
