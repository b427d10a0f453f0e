import { Utils } from 'quenby-exports';

/** A draft quotes whole conversations: its beginning must do, which may be mostly markup. */
const READ_OF_BODY = 4000;
const SHOWN_OF_BODY = 200;
/** Where the text was cut: its first character would show. */
const UNFINISHED_TAG = /<[^<>]*$/;
/** Words on both sides would run together. */
const LINE_ENDS = /<(?:br|\/(?:div|p|li|tr|td|h\d))\b/gi;

/** `snippet`: all there is of a draft that another program has saved while the list was open. */
export function beginningOf(body: unknown, snippet: string): string {
  if (typeof body !== 'string') return snippet;
  try {
    const start = body.slice(0, READ_OF_BODY).replace(UNFINISHED_TAG, '');
    const spaced = start.replace(LINE_ENDS, ' $&');
    return Utils.extractTextFromHtml(spaced).slice(0, SHOWN_OF_BODY);
  } catch {
    return '';
  }
}
