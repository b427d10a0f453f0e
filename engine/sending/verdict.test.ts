import { expect, it } from 'vitest';
import { verdictOn, type Findings } from './verdict';

const unsent = { draft: 'gone', sent: 'nothing' } as const;
const notReplaced = { ...unsent, replacedBy: [] } as const;
const notSentAnew = { ...notReplaced, sentAnew: 'nothing' } as const;
const dealtWith = { is: 'dealt with' };
const sentWithLess = { is: 'sent with less' };

it.each<[string, Findings, unknown]>([
  ['is untouched', { draft: 'there', sent: 'nothing' }, 'stands'],
  ['has been sent', { draft: 'gone', sent: 'all' }, dealtWith],
  ['has been sent with less in it', { draft: 'gone', sent: 'less' }, sentWithLess],
  ['has been sent to some people', { draft: 'there', sent: 'all' }, sentWithLess],
  ['cannot be looked for', { draft: 'unknown', sent: 'nothing' }, 'stands'],
  ['was gone when somebody sent it', { ...notSentAnew, draft: 'gone before' }, 'stands'],
  ['has been replaced', { ...unsent, replacedBy: [7] }, { is: 'gone', replacedBy: [7] }],
  ['has been sent anew', { ...notReplaced, sentAnew: 'all' }, dealtWith],
  ['has been thrown away', { ...notSentAnew, thrownAway: 'all' }, dealtWith],
  [
    'says more than what was thrown away',
    { ...notSentAnew, thrownAway: 'less' },
    { is: 'gone', replacedBy: [] },
  ],
  ['is nowhere', { ...notSentAnew, thrownAway: 'nothing' }, 'lost'],
])('judges a draft that %s', (_, found, verdict) => {
  expect(verdictOn(found)).toEqual(verdict);
  // Each further question is one more way to the server.
  const names = Object.keys(found) as (keyof Findings)[];
  const before = Object.fromEntries(names.slice(0, -1).map(name => [name, found[name]]));
  expect(verdictOn(before)).toBe('open');
});
