import { withoutConditions } from './mail-styles';
import { withUnreadStyles } from './unread-styles';

interface HeavyStyle {
  readonly declaration: RegExp;
  /** What else has to be there. */
  readonly beside?: RegExp;
  /** How many elements may have it, in each other or in all. */
  readonly deepest?: number;
  readonly most?: number;
  /** How many letters may stand in one. */
  readonly longest?: number;
  /** What stands in such an element counts as well. */
  readonly isInherited?: boolean;
}

/** Ordinary styles, of which some dozen or hundred take the browser ages. What is inherited may be any of them. */
const HEAVY_STYLES: readonly HeavyStyle[] = [
  // The time grows by a factor with each one that stands in another.
  { declaration: /display\s*:[^;}]*(?:flex|inherit)/i, deepest: 4 },
  { declaration: /(?:margin|padding)[-\w]*\s*:[^;}]*(?:%|inherit)/i, deepest: 4 },
  // Each is painted by itself, on its whole surface.
  {
    declaration: /box-shadow|gradient\(|background(?:-image)?\s*:[^;}]*inherit/i,
    deepest: 4,
    most: 50,
  },
  { declaration: /opacity\s*:/i, deepest: 4 },
  // Each word gets all the lines of those that it stands in.
  { declaration: /text-decoration[-\w]*\s*:[^;}]*(?:line|inherit)/i, deepest: 9 },
  // For each that scrolls, the browser looks at all others. What hides one direction scrolls in the other.
  {
    declaration: /overflow(?:-[xy]\s*:|\s*:[^;}]*(?:auto|scroll|inherit|\w\s+\w))/i,
    most: 100,
  },
  // In one paragraph, each piece of text in small capitals has the browser look at all others.
  { declaration: /font-variant|font\s*:[^;}]*small-caps/i, isInherited: true, most: 1000 },
  // Letters that are cut out of a picture are drawn anew for each piece of the page.
  { declaration: /background(?:-clip)?\s*:(?:[^;}]*[\s),])?text\b/i, longest: 1000 },
  // A rounded line of dots takes a second if it is long enough.
  {
    declaration: /border[-\w]*radius/i,
    beside: /border[-\w]*\s*:[^;}]*(?:dott|dash|inherit)/i,
    most: 3,
  },
];

/** What a text with clean styles has more of than the browser can show in time. */
export function heavyStylesIn(html: string): RegExp[] {
  const styles = HEAVY_STYLES.filter(({ declaration }) => declaration.test(html));
  if (styles.length === 0) return [];
  const page = new DOMParser().parseFromString(withUnreadStyles(html), 'text/html');
  return styles.filter(style => isTooMuch(page, style)).map(({ declaration }) => declaration);
}

function isTooMuch(page: Document, style: HeavyStyle): boolean {
  const { declaration, beside, isInherited } = style;
  const { deepest = Infinity, most = Infinity, longest = Infinity } = style;
  const isStyled = havingIn(page, declaration);
  const isBeside = beside ? havingIn(page, beside) : () => true;
  const levels = new Map<Element, number>();
  let all = 0;
  for (const element of page.querySelectorAll('*')) {
    const has = isStyled(element) && isBeside(element);
    const level = (levels.get(element.parentElement!) ?? 0) + Number(has);
    levels.set(element, level);
    if (has || (isInherited && level > 0)) all++;
    if (level > deepest || all > most) return true;
    if (has && longest < element.textContent.length) return true;
  }
  return false;
}

/** Tells of each element whether it may have such a declaration. */
function havingIn(page: Document, declaration: RegExp): (element: Element) => boolean {
  // A name that the browser doesn't know spoils no such list.
  const named = `:is(${['[class*="-unread"]', ...namesOf(page, declaration)].join()})`;
  return element =>
    declaration.test(element.getAttribute('style-unread') ?? '') || element.matches(named);
}

/** Looked at from its beginning alone: from every letter on, a long name would take minutes. */
const RULE = /(?<![^{}])([^{}]+)\{([^{}]*)\}/g;

/** Of the elements for which the sheets have such a declaration. */
function namesOf(page: Document, declaration: RegExp): string[] {
  const rules = [...page.querySelectorAll('style')].flatMap(({ textContent }) => [
    ...textContent.matchAll(RULE),
  ]);
  return rules
    .filter(([, , style]) => declaration.test(style!))
    .flatMap(([, selectors]) => selectors!.split(',').map(nameIn));
}

/** What else a selector asks for can come true later, in the window or by the pointer. */
const nameIn = (selector: string) =>
  withoutConditions(selector).trim().split(/[ >+]/).at(-1) || '*';
