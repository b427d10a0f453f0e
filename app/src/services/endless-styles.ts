/** Owners of rules: a sheet, or what holds some under a condition. */
type RuleOwner = Pick<CSSGroupingRule, 'cssRules' | 'deleteRule'>;

/**
 * Takes out of a sheet what a few words could hold up the window with for ever. The time for columns in columns grows
 * with each level by a factor, and so does that for rules in rules, and for places that depend on other places.
 */
export function removeEndlessRules(owner: RuleOwner): void {
  for (let index = owner.cssRules.length - 1; index >= 0; index--) {
    const rule = owner.cssRules[index]!;
    if (rule instanceof CSSStyleRule) {
      withoutColumns(rule.style);
      while (rule.cssRules?.length) rule.deleteRule(0);
      if (dependsOnPlaces(rule.selectorText)) owner.deleteRule(index);
    } else if (rule instanceof CSSKeyframesRule) {
      for (const frame of rule.cssRules) withoutColumns((frame as CSSKeyframeRule).style);
    } else if ('start' in rule) {
      owner.deleteRule(index); // "@scope" has selectors of its own
    } else if ('cssRules' in rule) {
      removeEndlessRules(rule as CSSGroupingRule);
    }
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

/** Whether there is a place within brackets, as in `:not(b i)`, in a selector as the browser writes it. */
function dependsOnPlaces(selector: string): boolean {
  const plain = selector.replace(/"(?:\\.|[^"\\])*"|\\./g, '').replace(/\[[^\]]*\]/g, '');
  let open = 0;
  for (const [sign] of plain.matchAll(/[()]|(?<!,) /g)) {
    if (sign === ' ' && open > 0) return true;
    open += sign === '(' ? 1 : sign === ')' ? -1 : 0;
  }
  return false;
}
