import { expect, it, vi } from 'vitest';
import { claimDeeds } from './claims';

/** Answers to come: a status, or what is granted. None: no connection. */
let answers: (number | readonly boolean[] | undefined)[] = [];
const asked: { readonly claimant: string; readonly claims: readonly object[] }[] = [];
vi.mock('../platform/current-platform', () => ({ isBrowser: () => true }));
vi.mock('./hosted-service/ask-service', () => ({
  isRefusedForGood: (status: number) => status === 404,
  async askService(_path: string, { body }: { body: string }) {
    asked.push(JSON.parse(body));
    const answer = answers.shift();
    if (answer === undefined) throw new TypeError('Failed to fetch');
    if (typeof answer === 'number') return new Response('{}', { status: answer });
    return Response.json({ granted: answer });
  },
}));

it.each([
  ['the first to ask', [[true, false]], ['sort 1']],
  ['offline for a moment, and then the first', [undefined, 503, [false, true]], ['sort 2']],
  ['no longer allowed to use the mailbox', [404], []],
])('does what is its own as a page that is %s', async (_, given, expected) => {
  vi.useFakeTimers();
  answers = [...given];
  const claimed = claimDeeds('ann', ['sort 1', 'sort 2']);
  await vi.runAllTimersAsync();
  expect(await claimed).toEqual(expected);
  // Else it would be refused what it has got already.
  const questions = asked.splice(0).map(question => JSON.stringify(question));
  expect([questions.length, new Set(questions).size]).toEqual([given.length, 1]);
  vi.useRealTimers();
});
