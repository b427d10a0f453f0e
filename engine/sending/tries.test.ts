import { expect, it } from 'vitest';
import { failureOf, Tries } from './tries';

const error = (fields: object) => Object.assign(new Error('No'), fields);

it.each([
  [
    'an overloaded server',
    error({ responseCode: 451, response: '451 4.7.1 Greylisted' }),
    [60_000, 300_000, 600_000, 900_000, undefined],
  ],
  [
    'a mistyped address',
    error({ responseCode: 450, response: '450 4.1.2 <ben@exmple.org>: Domain not found' }),
    [60_000, 300_000, undefined],
  ],
  [
    'a server that is down',
    error({ code: 'ECONNREFUSED' }),
    [5000, 30_000, 60_000, 60_000, undefined],
  ],
  ['a refused message', error({ responseCode: 554 }), [undefined]],
  ['a forged server', error({ code: 'DEPTH_ZERO_SELF_SIGNED_CERT' }), [undefined]],
])('tries again in time at %s', (_name, failure, waits) => {
  const tries = new Tries();
  expect(waits.map(() => tries.waitAfter(failureOf(failure)))).toEqual(waits);
});
