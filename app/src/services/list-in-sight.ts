const LIST_IN_SIGHT = '.sheet-stack > .layer:not([inert]) [role=listbox]';

/** For whoever goes on in the list by the keys, or hears what the window shows. */
export function focusListInSight(): void {
  document.querySelector<HTMLElement>(LIST_IN_SIGHT)?.focus({ preventScroll: true });
}
