import { renameElement } from './heavy-elements';
import { withUnreadStyles } from './unread-styles';

/** Until they are closed, the parser opens them anew in each paragraph. */
const REOPENED = 'b big code em font i nobr s small strike strong tt u'.split(' ');

/** Where they stand in each other, the browser looks at all that they hold for each new element. */
const SUMMARY = 'summary';

const ENDING = '-plain';
const RENAMED = [...REOPENED, SUMMARY].map(name => name + ENDING).join();

const NAMES = REOPENED.join('|');
const WRITTEN = new RegExp(`</?(?:${NAMES})(?=[\\s/>])`, 'gi');

/** For each, the parser looks at all others that are open. This much takes it a second or two. */
const MOST_LOOKS = 30_000_000;
/** As many open ones that are alike are opened anew. */
const MOST_ALIKE = 3;

/**
 * The same text without elements that are opened anew, if the parser would be busy with these for long. A few hundred
 * in each of a few hundred paragraphs would hold up the window for ever. As elements of no meaning they end with what
 * they stand in, which only differs where somebody forgot to close them.
 */
export function withPlainElements(html: string): string {
  const plain = html.replace(WRITTEN, `$&${ENDING}`);
  const count = (plain.length - html.length) / ENDING.length;
  // No element is shorter than "<p>".
  if (count ** 2 * (html.length / 3) < MOST_LOOKS) return html;
  const page = new DOMParser().parseFromString(withUnreadStyles(plain), 'text/html');
  const elements = [...page.querySelectorAll('*')];
  const kinds = new Set(
    elements
      .filter(({ localName }) => localName.endsWith(ENDING))
      .map(element => (element.cloneNode(false) as Element).outerHTML),
  );
  const open = kinds.size * MOST_ALIKE;
  return open ** 2 * elements.length < MOST_LOOKS ? html : plain;
}

/** Gives them their usual names back, once the parser is done with them. */
export function giveUsualNames(page: ParentNode): void {
  for (const element of page.querySelectorAll(RENAMED)) {
    // One in another means nothing.
    if (element.localName === SUMMARY + ENDING && element.closest(SUMMARY)) continue;
    renameElement(element, element.localName.slice(0, -ENDING.length));
  }
}

/**
 * What goes with all that it holds. By names that the parser doesn't know: within drawings and formulas it has rules of
 * their own, by which strangers hide things from the cleaning, and keep it busy for minutes.
 */
const DROPPED = ['svg', 'math', 'template'];
export const DroppedElements: readonly string[] = DROPPED.map(name => name + ENDING);

const CLOSED_AT_ONCE = new RegExp(`<(?:${DROPPED.join('|')})(?=[\\s/])[^<>]*/>`, 'gi');
const FOREIGN_TAG = new RegExp(`</?(?:${[...DROPPED, SUMMARY].join('|')})(?=[\\s/>])`, 'gi');

export function withoutForeignRules(html: string): string {
  return html.replace(CLOSED_AT_ONCE, '').replace(FOREIGN_TAG, `$&${ENDING}`);
}
