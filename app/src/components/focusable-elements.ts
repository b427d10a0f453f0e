/** A table within a text is marked as not editable, and cannot be focused. */
const EDITABLE = '[contenteditable]:not([contenteditable="false"])';
const FOCUSABLE = `input, textarea, ${EDITABLE}, [tabindex]`;

/** Fields, editable texts and whatever else has a place in the tab order, as they stand there. */
export function focusableElements(region: HTMLElement): HTMLElement[] {
  return [...region.querySelectorAll<HTMLElement>(FOCUSABLE)];
}

export function isEditable(element: HTMLElement): boolean {
  return element.matches(EDITABLE);
}

/** The element that wants the focus most: the first in an explicit order, then fields, then others. */
export function mostImportantElement(region: HTMLElement): HTMLElement | undefined {
  const rank = (element: HTMLElement) => {
    if (element.tabIndex > 0) return element.tabIndex;
    return element.matches('input') ? 1_000_000 : 1_000_001;
  };
  return focusableElements(region).sort((one, other) => rank(one) - rank(other))[0];
}
