// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { useLeavingItems } from './use-leaving-items';

let renders = 0;

function Sheets({ names }: { readonly names: readonly string[] }) {
  renders++;
  // New objects at every render, as its callers make them.
  const items = useLeavingItems(
    names.map(name => ({ key: name })),
    100,
  );
  return items.map(({ key, isLeaving }) => (isLeaving ? `(${key})` : key)).join(' ');
}

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
});

it('keeps what has gone until its exit was seen, and then rests', () => {
  const { container, draw } = render(<Sheets names={['inbox', 'message']} />);
  draw(<Sheets names={['inbox']} />);
  expect(container.textContent).toBe('inbox (message)');

  act(() => vi.advanceTimersByTime(100));
  expect(container.textContent).toBe('inbox');

  renders = 0;
  act(() => vi.advanceTimersByTime(1000));
  expect(renders).toBe(0);
});

it('shows what comes back as it is now', () => {
  const { container, draw } = render(<Sheets names={['a', 'b']} />);
  draw(<Sheets names={['a']} />);
  draw(<Sheets names={['b', 'a']} />);
  act(() => vi.advanceTimersByTime(200));
  expect(container.textContent).toBe('b a');
});
