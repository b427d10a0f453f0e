/** Whether keys write into the element. */
export const isTextField = (element: Element): boolean =>
  element.matches('input, textarea') || (element as HTMLElement).isContentEditable;
