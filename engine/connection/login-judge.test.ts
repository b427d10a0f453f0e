/*
 * Feeds `LoginJudge` made-up login errors, in the first test with a clock set by hand, to see
 * which verdict each failure gets.
 */
import { expect, it } from 'vitest';
import { LoginJudge } from './login-judge';

const refusal = (serverResponseCode: string, responseText: string) =>
  Object.assign(new Error('Command failed'), {
    authenticationFailed: true,
    serverResponseCode,
    responseText,
  });

it.each([
  ['AUTHENTICATIONFAILED', 'Authentication failed.', ['again', 'refused']],
  ['UNAVAILABLE', 'Temporary authentication failure.', ['other', 'other']],
  ['', 'Too many simultaneous connections.', ['other', 'other']],
  ['', 'generic failure', ['other', 'other']], // cannot ask who may log in
])('judges a login that fails twice with %j "%s"', (code, text, verdicts) => {
  let now = 0;
  const judge = new LoginJudge(false, () => now);
  const verdict = () => {
    const result = judge.failed(refusal(code, text));
    return typeof result === 'number' ? 'again' : result;
  };
  const first = verdict();
  // Exactly the time between two refusals: 0 + 10,000 - 10,000 leaves a pause of 0, so the second
  // one is final. At 9,999 it would still be a wait of 1.
  now = 10_000;
  expect([first, verdict()]).toEqual(verdicts);
});

it('takes one refusal more for the last word on a password that was refused before', () => {
  const wrong = refusal('AUTHENTICATIONFAILED', 'Authentication failed.');
  const judge = new LoginJudge(true);
  expect(judge.failed(wrong)).toBe('refused');
  // Being let in clears the earlier refusal, so the same error now starts a new wait.
  judge.succeeded();
  expect(judge.failed(wrong)).toBeTypeOf('number');
});
