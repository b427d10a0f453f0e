import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const roots: Root[] = [];

/** Draws something into the page of a test. Calling `draw` once more is an update. */
export function render(node: ReactNode): { container: HTMLElement; draw(node: ReactNode): void } {
  const container = document.createElement('div');
  document.body.append(container);
  const root = createRoot(container);
  roots.push(root);
  const draw = (next: ReactNode) => act(() => root.render(next));
  draw(node);
  return { container, draw };
}

/** After each test that has drawn something. */
export function removeRendered(): void {
  act(() => {
    for (const root of roots.splice(0)) root.unmount();
  });
  document.body.replaceChildren();
}
