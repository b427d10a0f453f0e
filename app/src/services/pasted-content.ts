/**
 * What the person has pasted while there was nothing yet that could show it. In their text, a character for
 * private use stands for each piece.
 */
export interface PastedContent {
  /** By type, as on the clipboard. */
  readonly texts: Readonly<Record<string, string>>;
  readonly files: readonly File[];
}

const FIRST_SIGN = 0xe000;
const SIGNS = /[\ue000-\uf8ff]/g;

/** Null for plain text, which any field takes by itself. */
export function contentOf(clipboard: DataTransfer): PastedContent | null {
  const types = clipboard.types.filter(type => type !== 'Files');
  const files = [...clipboard.files];
  if (files.length === 0 && !types.some(type => type !== 'text/plain')) return null;
  return { texts: Object.fromEntries(types.map(type => [type, clipboard.getData(type)])), files };
}

export const signFor = (index: number) => String.fromCharCode(FIRST_SIGN + index);

export function contentFor(
  sign: string,
  pasted: readonly PastedContent[] = [],
): PastedContent | undefined {
  return pasted[sign.charCodeAt(0) - FIRST_SIGN];
}

/** For places that take nothing else. */
export function withPlainText(text: string, pasted?: readonly PastedContent[]): string {
  return text.replace(SIGNS, sign => {
    const content = contentFor(sign, pasted);
    return content ? (content.texts['text/plain'] ?? '') : sign;
  });
}
