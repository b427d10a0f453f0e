import { isBlockLevel } from '../utils/block-elements';
import { unwrap } from './flat-elements';

/** Nobody sees the second line, and the browser draws all of them for each word. */
const LINES_IN_LINES = 'u u, s s, strike strike, del del, ins ins';

/** Of each kind, how many the browser shows in time: for one it looks at all others. */
const MOST = { q: 1000, 'input, select, textarea': 200 };

/** Each line of a paragraph has a box of its own for each element around its words. */
const DEEPEST_IN_LINE = 20;
const MORE_THAN_FORMATS =
  'a, button, datalist, details, optgroup, option, select, style, textarea, title';

/**
 * Makes plain text of what would take the window seconds to draw. Of a page without deep levels: there, each new name
 * would take as long as all that stands in the element.
 */
export function lightenElements(page: Element): void {
  flattenLines(page);
  for (const element of page.querySelectorAll(LINES_IN_LINES)) renameElement(element, 'span');
  for (const [kind, most] of Object.entries(MOST)) {
    for (const element of [...page.querySelectorAll(kind)].slice(most))
      renameElement(element, 'span');
  }
}

function flattenLines(page: Element): void {
  const levels = new Map<Element, number>();
  for (const element of page.querySelectorAll('*')) {
    const level = isBlockLevel(element) ? 0 : (levels.get(element.parentElement!) ?? 0) + 1;
    levels.set(element, level);
    const isTooDeep = level > DEEPEST_IN_LINE && element.firstElementChild;
    if (isTooDeep && !isMoreThanFormat(element)) unwrap(element, isMoreThanFormat);
  }
}

const isMoreThanFormat = (element: Element) =>
  isBlockLevel(element) || element.matches(MORE_THAN_FORMATS);

export function renameElement(element: Element, name: string): void {
  const renamed = element.ownerDocument.createElement(name);
  for (const attribute of [...element.attributes]) {
    renamed.setAttributeNode(element.removeAttributeNode(attribute));
  }
  while (element.firstChild) renamed.append(element.firstChild);
  element.replaceWith(renamed);
}
