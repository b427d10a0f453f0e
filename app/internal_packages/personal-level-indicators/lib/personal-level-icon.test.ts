import type { Thread } from 'quenby-exports';
import { expect, it, vi } from 'vitest';
import { personalLevel } from './personal-level-icon';

vi.mock('quenby-component-kit', () => ({}));

it.each([
  ['me', 0],
  ['ann ben', 0],
  ['me ann', 2],
  ['ann me ben', 1],
  ['', 0],
])('a conversation of "%s" has level %i', (names, level) => {
  const participants = names.split(' ').map(name => ({ isMe: () => name === 'me' }));
  expect(personalLevel({ participants } as unknown as Thread)).toBe(level);
});
