const NOT_FOR_TEXT = [
  'button',
  'checkbox',
  'color',
  'file',
  'image',
  'radio',
  'range',
  'reset',
  'submit',
];
const TEXT_FIELD = `textarea, input${NOT_FOR_TEXT.map(type => `:not([type=${type}])`).join('')}`;

/** The element that an event hit; a text node stands for the element around it. */
export function elementOf(target: EventTarget | null): Element | null {
  const node = target as Node | null;
  // No `instanceof`: a message frame has classes of its own.
  return node?.nodeType === Node.ELEMENT_NODE ? (node as Element) : (node?.parentElement ?? null);
}

export function isEditable(target: EventTarget | null): boolean {
  const element = elementOf(target);
  return Boolean(
    element?.closest(TEXT_FIELD) || (element as HTMLElement | null)?.isContentEditable,
  );
}
