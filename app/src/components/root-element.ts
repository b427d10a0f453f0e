import type { FragmentInstance } from 'react';

/**
 * The element that the component inside a fragment has rendered. A component cannot be asked for it,
 * and one more element around it would get in the way of its style sheets.
 */
export function rootElementOf(fragment: FragmentInstance | null): HTMLElement | undefined {
  let root: HTMLElement | undefined;
  const collector = {
    observe: (element: Element) => void (root ??= element as HTMLElement),
    unobserve: () => {},
    disconnect: () => {},
  };
  fragment?.observeUsing(collector as unknown as ResizeObserver);
  fragment?.unobserveUsing(collector as unknown as ResizeObserver);
  return root;
}
