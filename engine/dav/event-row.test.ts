/*
 * Keeps the reading of a broken event under a second, with 50,000 line starts and no colon behind
 * them.
 */
import { expect, it } from 'vitest';
import { readEvent } from './event-row';

it.each(['UID', 'DTSTART'])('gives up soon on a broken event full of line marks and %s', name => {
  const start = performance.now();
  const { facts } = readEvent(`\u2028${name}`.repeat(50_000));
  expect(facts).toMatchObject({ icsuid: '', rs: 0 });
  expect(performance.now() - start).toBeLessThan(1000);
});
