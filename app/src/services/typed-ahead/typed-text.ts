/** What the person has pasted, by type as on the clipboard. */
export interface PastedContent {
  readonly texts: Readonly<Record<string, string>>;
  readonly files: readonly File[];
}

export type TypedPart = string | PastedContent;

/** What the person has written while there was no composer. */
export interface TypedText {
  /** In its order. What is mere text counts as typed. */
  readonly parts: readonly TypedPart[];
  /** The person has sent it already. */
  readonly isToBeSent: boolean;
}

/** Null for plain text, which any field takes by itself. */
export function contentOf(clipboard: DataTransfer): PastedContent | null {
  const types = clipboard.types.filter(type => type !== 'Files');
  const files = [...clipboard.files];
  if (files.length === 0 && !types.some(type => type !== 'text/plain')) return null;
  return { texts: Object.fromEntries(types.map(type => [type, clipboard.getData(type)])), files };
}

/** For places that take nothing else. */
export function plainTextOf(parts: readonly TypedPart[]): string {
  return parts
    .map(part => (typeof part === 'string' ? part : (part.texts['text/plain'] ?? '')))
    .join('');
}
