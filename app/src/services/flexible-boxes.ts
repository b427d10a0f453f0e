import { withoutConditions } from './mail-styles';
import { withUnreadStyles } from './unread-styles';

/** The time for a flexible box in another grows with each level by a factor. */
const MOST_BOXES = 4;

const IS_BOX = /display\s*:[^;]*flex/i;
/** Each is looked at from its beginning alone: from every letter on, a long name would take minutes. */
const BOX_RULE = /(?<![^{}])([^{}]+)\{[^{}]*display\s*:[^;}]*flex/gi;

/** Whether more flexible boxes stand in each other than the browser can lay out in time, in a text with clean styles. */
export function stacksFlexibleBoxes(html: string): boolean {
  if (!/flex/i.test(html)) return false;
  const page = new DOMParser().parseFromString(withUnreadStyles(html), 'text/html');
  const rules = [...page.querySelectorAll('style')].flatMap(({ textContent }) => [
    ...textContent.matchAll(BOX_RULE),
  ]);
  const names = rules.flatMap(([, selectors]) => selectors!.split(',').map(nameIn));
  // Such a class has another name here than in the window. A name that the browser doesn't know spoils no list.
  const boxes = `:is(${['[class*="-unread"]', ...names].join()})`;
  const levels = new Map<Element, number>();
  for (const element of page.querySelectorAll('*')) {
    const isBox = IS_BOX.test(element.getAttribute('style-unread') ?? '') || element.matches(boxes);
    const level = (levels.get(element.parentElement!) ?? 0) + Number(isBox);
    if (level > MOST_BOXES) return true;
    levels.set(element, level);
  }
  return false;
}

/** Of the element that a selector is for. What else it asks for can come true later, in the window or by the pointer. */
const nameIn = (selector: string) =>
  withoutConditions(selector).trim().split(/[ >+]/).at(-1) || '*';
