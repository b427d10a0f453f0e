/*
 * Checks that `whenRead` stays pending while output piles up, and resolves once the stream is
 * read.
 */
import { PassThrough } from 'node:stream';
import { expect, it } from 'vitest';
import { ClientOutput } from './line-protocol';

it('lets bulk work wait for a client that does not read', async () => {
  const stream = new PassThrough();
  const output = new ClientOutput(stream);
  let isRead = false;
  // 6,000,000 characters in all, well above the 4,000,000 from which `whenRead` waits.
  for (let i = 0; i < 6; i++) output.printPieces(['a'.repeat(1_000_000)]);
  const reading = output.whenRead().then(() => (isRead = true));
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(isRead).toBe(false);
  stream.resume();
  await reading;
});
