import type { KeyboardEvent } from 'react';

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

/** Where the Tab key leads within a region, in this order. */
function tabStops(region: HTMLElement): HTMLElement[] {
  const candidates = region.querySelectorAll<HTMLElement>(`${FOCUSABLE}, button, select, a[href]`);
  return [...candidates].filter(
    element => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  );
}

/** From the last stop of a region on to its first one, and back. In between the browser moves the focus. */
export function keepTabInside(region: HTMLElement, event: KeyboardEvent): void {
  const stops = tabStops(region);
  const [begin, end] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
  const focused = document.activeElement as HTMLElement;
  if (!begin || (focused !== end && stops.includes(focused))) return;
  event.preventDefault();
  begin.focus();
}

/** The element that wants the focus most: the first in an explicit order, then fields, then others. */
export function mostImportantElement(region: HTMLElement): HTMLElement | undefined {
  const rank = (element: HTMLElement) => {
    if (element.tabIndex > 0) return element.tabIndex;
    return element.matches('input') ? 1_000_000 : 1_000_001;
  };
  return focusableElements(region).sort((one, other) => rank(one) - rank(other))[0];
}
