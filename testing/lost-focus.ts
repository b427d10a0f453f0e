import type { Page } from 'playwright-core';

/** Screen readers look where the focus is this much later. */
const LOOK_MS = 100;

/**
 * Watches what has the focus in a page, or is named by it as the item in hand. Where that leaves the page before
 * another has had the focus for a moment, screen readers lose their place, and say nothing of the new one.
 *
 * @returns what tells of all that has gone too early since it was asked last
 */
export async function watchFocus(page: Page): Promise<() => Promise<readonly string[]>> {
  await page.evaluate(lookMs => {
    /** With the moment at which another took its place. */
    const former = new Map<Element, number>();
    const lost: string[] = [];
    let holders: readonly Element[] = [];
    const look = () => {
      const now = performance.now();
      const focused = document.activeElement!;
      const item = focused.ariaActiveDescendantElement;
      const next = [focused, ...(item ? [item] : [])].filter(each => each !== document.body);
      for (const each of holders) if (!next.includes(each)) former.set(each, now);
      holders = next;
      for (const [element, since] of former) {
        if (next.includes(element) || now - since > lookMs) former.delete(element);
        else if (!element.isConnected) {
          lost.push(element.outerHTML.slice(0, 120));
          former.delete(element);
        }
      }
    };
    document.addEventListener('focusin', look, true);
    new MutationObserver(look).observe(document, {
      ...{ subtree: true, childList: true },
      attributeFilter: ['aria-activedescendant'],
    });
    Object.assign(window, { lostFocus: lost });
  }, LOOK_MS);
  return () =>
    page.evaluate(() => (window as unknown as { lostFocus: string[] }).lostFocus.splice(0));
}
