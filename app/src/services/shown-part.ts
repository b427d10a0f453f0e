import type { Message } from '../flux/models/message';

const MOST_CHARACTERS = 300_000;

/**
 * Newsletters have one or two thousand elements, and quotations of quotations some hundred levels.
 * Beyond this a short text could hold up the window for many seconds.
 */
const MOST_ELEMENTS = 10_000;
const DEEPEST_LEVEL = 200;
/** Each of them has the look of the whole message worked out anew. */
const ELEMENTS_PER_STYLE_SHEET = 10;

/** Elements that hold no others, or end by themselves where the next one begins. */
const WITHOUT_LEVEL = new Set(
  'a area br col dd dt hr img input li link meta option p source tbody td tfoot th thead tr wbr'.split(
    ' ',
  ),
);

/** The beginning of a message that is shown at once. The rest waits until somebody asks for it. */
export function shownPartOf({ body, plaintext }: Pick<Message, 'body' | 'plaintext'>): string {
  const beginning = (body ?? '').slice(0, MOST_CHARACTERS);
  return beginning.slice(0, plaintext ? endOfLines(beginning) : endOfElements(beginning));
}

function endOfLines(text: string): number {
  let end = -1;
  for (let lines = 0; lines < MOST_ELEMENTS; lines++) {
    end = text.indexOf('\n', end + 1);
    if (end === -1) return text.length;
  }
  return end;
}

function endOfElements(html: string): number {
  let elements = 0;
  let level = 0;
  for (const { 1: slash, 2: name, index } of html.matchAll(/<(\/?)([a-z][a-z0-9]*)/gi)) {
    const isLevel = !WITHOUT_LEVEL.has(name!.toLowerCase());
    if (slash) {
      if (isLevel && level > 0) level--;
      continue;
    }
    if (isLevel) level++;
    elements += /^style$/i.test(name!) ? ELEMENTS_PER_STYLE_SHEET : 1;
    if (elements > MOST_ELEMENTS || level > DEEPEST_LEVEL) return index;
  }
  return html.length;
}
