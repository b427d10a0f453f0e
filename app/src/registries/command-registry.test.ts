// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { CommandRegistry } from './command-registry';

let registry: CommandRegistry;
let list: HTMLElement;
let button: HTMLElement;

// Fake timers have to be in place before the first `add`, because the registry announces its
// changes through `setTimeout`.
beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div><button></button></div>';
  list = document.querySelector('div')!;
  button = document.querySelector('button')!;
  registry = new CommandRegistry();
});

it('brings a command to the focused view first, and to others only when that lets it pass', () => {
  const heard: unknown[] = [];
  registry.add(document.body, 'core:undo', ({ detail }) => heard.push(['body', detail]));
  registry.add(list, 'core:undo', ({ detail }) => heard.push(['list', detail]));
  // Nothing has the focus yet, so the event starts at the body and never passes the list inside
  // it.
  registry.dispatch('core:undo', 1);
  button.focus();
  registry.dispatch('core:undo', 2);
  // This stops the way outwards only: the list's earlier handler still hears 3, but the body does
  // not.
  registry.add(list, 'core:undo', event => event.stopPropagation());
  registry.dispatch('core:undo', 3);
  expect(heard).toEqual([
    ['body', 1],
    ['list', 2],
    ['body', 2],
    ['list', 3],
  ]);
});

it('tells once of all changes within a moment, and of none that cancel each other out', () => {
  const told = vi.fn();
  registry.onRegistedCommandsChanged(told);
  const handler = () => {};
  // Plus 1 and minus 1 add up to 0 before the timer runs out, so there is nothing to publish.
  registry.add(list, 'core:star-item', handler).dispose();
  vi.advanceTimersByTime(100);
  expect(told).not.toHaveBeenCalled();

  const both = registry.add(list, { 'core:undo': handler, 'core:redo': handler });
  vi.advanceTimersByTime(50);
  // The same handler on the same element counts again. This change joins the timer that `both`
  // started, so 50 ms more complete the 100.
  const again = registry.add(list, 'core:undo', handler);
  expect(registry.listenerCountForCommand('core:undo')).toBe(2);
  vi.advanceTimersByTime(50);
  expect(told).toHaveBeenCalledOnce();

  again.dispose();
  // Disposing twice must take off only one; the 1 that remains belongs to `both`.
  again.dispose();
  expect(registry.listenerCountForCommand('core:undo')).toBe(1);
  both.dispose();
  vi.advanceTimersByTime(100);
  expect(registry.listenerCountForCommand('core:redo')).toBe(0);
  expect(told).toHaveBeenCalledTimes(2);
});

it.each([
  ['non-function callback', '.thread-list', undefined],
  ['CSS selectors', '.thread-list', () => {}],
])('refuses %s', (fault, target, handler) => {
  expect(() => registry.add(target as never, 'core:undo', handler as never)).toThrow(fault);
});
