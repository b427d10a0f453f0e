/*
 * Checks that many blanks do not slow the splitting of a command, with a stub that has only the
 * one method needed here.
 */
import { expect, it } from 'vitest';
import { readCommand } from './imap-gateway';
import type { LineSocket } from './line-socket';

it('reads a line of many words and blanks as fast as any other', async () => {
  const line = 'a '.repeat(32_000) + ' '.repeat(65_000);
  const start = performance.now();
  const words = await readCommand({ line: async () => line } as LineSocket);
  expect(words).toHaveLength(32_000);
  expect(performance.now() - start).toBeLessThan(500);
});
