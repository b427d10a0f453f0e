/** Owners of rules: a sheet, or what holds some under a condition. */
type RuleOwner = Pick<CSSGroupingRule, 'cssRules' | 'deleteRule'>;

/**
 * Takes out of a sheet what a few words could hold up the window with for ever. The time for columns in columns grows
 * with each level by a factor, and so does that for rules in rules, and for places that depend on other places.
 */
export function removeEndlessRules(owner: RuleOwner, message: Document): void {
  for (let index = owner.cssRules.length - 1; index >= 0; index--) {
    const rule = owner.cssRules[index]!;
    if (rule instanceof CSSStyleRule) {
      withoutColumns(rule.style);
      if (rule.cssRules) removeRulesWithin(rule);
      const selector = withoutTexts(rule.selectorText);
      if (dependsOnPlaces(selector) || !hasTimeFor(selector, message)) owner.deleteRule(index);
    } else if (rule instanceof CSSKeyframesRule) {
      for (const frame of rule.cssRules) withoutColumns((frame as CSSKeyframeRule).style);
    } else if ('start' in rule) {
      owner.deleteRule(index); // "@scope" has selectors of its own
    } else if ('cssRules' in rule) {
      removeEndlessRules(rule as CSSGroupingRule, message);
    }
  }
}

/** Leaves what a rule says for some windows, as in `p { @media print { color: red } }`: there is no selector in it. */
function removeRulesWithin(owner: RuleOwner): void {
  for (let index = owner.cssRules.length - 1; index >= 0; index--) {
    const rule = owner.cssRules[index]!;
    if (rule instanceof CSSMediaRule) removeRulesWithin(rule);
    else if ('style' in rule && !('selectorText' in rule))
      withoutColumns(rule.style as CSSStyleDeclaration);
    else owner.deleteRule(index);
  }
}

/** The style of one element, without its columns. */
export function withoutEndlessStyle(css: string): string {
  const { style } = document.createElement('p');
  style.cssText = css;
  withoutColumns(style);
  return style.cssText;
}

const withoutColumns = (style: CSSStyleDeclaration) => style.removeProperty('columns');

/** A selector as the browser writes it, without the texts that it asks for. */
const withoutTexts = (selector: string) =>
  selector.replace(/"(?:\\.|[^"\\])*"|\\./g, '').replace(/\[[^\]]*\]/g, '');

/** For each "~" the browser may look from each element at all that stand before it. This much takes a second or two. */
const MOST_LOOKS = 200_000_000;
const looksLeft = new WeakMap<Document, number>();

/** Whether a message with its elements side by side can do with one more rule like `a ~ b`. */
function hasTimeFor(selector: string, message: Document): boolean {
  const count = selector.split('~').length - 1;
  if (count === 0) return true;
  let left = looksLeft.get(message);
  if (left === undefined) {
    const counts = [...message.querySelectorAll('*')].map(element => element.childElementCount);
    left = MOST_LOOKS / counts.reduce((sum, each) => sum + each ** 2, 1);
  }
  looksLeft.set(message, left - count);
  return left >= count;
}

/**
 * Whether there is a place within brackets, as in `:not(b i)`, in a selector without texts. With `:has(i)`
 * it looks through all that each element holds.
 */
function dependsOnPlaces(selector: string): boolean {
  if (selector.includes(':has(')) return true;
  let open = 0;
  for (const [sign] of selector.matchAll(/[()]|(?<!,) /g)) {
    if (sign === ' ' && open > 0) return true;
    open += sign === '(' ? 1 : sign === ')' ? -1 : 0;
  }
  return false;
}
