import type { Message } from 'quenby-exports';
import { expect, it } from 'vitest';
import { isBundle, withMinification, type ExpandedState } from './display-items';

/** "D" opened by itself, "E" because somebody wanted it; "-" is collapsed. */
function shown(states: string): string {
  const messages = [...states].map(
    (_, index) => ({ id: String.fromCharCode(97 + index) }) as Message,
  );
  const expanded: Record<string, string> = {};
  messages.forEach(({ id }, index) => {
    if (states[index] === 'D') expanded[id] = 'default';
    if (states[index] === 'E') expanded[id] = 'explicit';
  });
  return withMinification(messages, expanded as ExpandedState, 3)
    .map(item => (isBundle(item) ? `[${item.messages.map(({ id }) => id).join('')}]` : item.id))
    .join('');
}

it.each([
  ['------D', 'a[bcde]fg'],
  ['D-----D', 'a[bcde]fg'],
  ['-----DD', 'a[bcd]efg'],
  ['-----ED', 'a[bcde]fg'],
  ['-D-D-DD', 'abcdefg'],
  ['----DDD', 'abcdefg'], // three would leave one without company
  ['----EDD', 'a[bcd]efg'],
  ['-----D-----D', 'a[bcd]ef[ghij]kl'],
  ['-----', 'abcde'], // what stands at the end always shows
])('shows of %s: %s', (states, items) => {
  expect(shown(states)).toBe(items);
});
