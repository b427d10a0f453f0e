import { afterEach, beforeEach, expect, it, vi } from 'vitest';

let answers: (() => Response)[];
let requested: number[];
let tokens: typeof import('./file-token');

const MINUTE = 60_000;
const answer = (body: object, status = 200) => Response.json(body, { status });

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date('2027-01-05T10:00:00Z') });
  vi.resetModules();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  requested = [];
  vi.stubGlobal('window', {});
  vi.stubGlobal('localStorage', { getItem: () => '{"token":"secret"}' });
  vi.stubGlobal('fetch', async () => {
    requested.push(Date.now());
    return (answers.length > 1 ? answers.shift()! : answers[0]!)();
  });
  tokens = await import('./file-token');
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Minutes between the requests. */
const pauses = () => requested.slice(1).map((time, index) => (time - requested[index]!) / MINUTE);

it.each([
  ['told as a moment', { expiresAt: '2027-01-05T11:00:00Z', expiresIn: 5 }],
  ['told in seconds', { expiresAt: 'soon', expiresIn: 3600 }],
  ['not told', {}],
])('renews a token ten minutes before its end, which is %s', async (_case, life) => {
  answers = [() => answer({ token: 'a', ...life }), () => answer({}, 500)];
  await tokens.refreshFileToken();
  await vi.advanceTimersByTimeAsync(59 * MINUTE);
  // It is refused the next one, and keeps asking.
  expect(pauses().slice(0, 3)).toEqual([50, 1, 1]);
  expect(tokens.currentFileToken()).toBe('a');
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(tokens.currentFileToken()).toBeNull();
});

it('has a new one soon after the computer has slept', async () => {
  answers = [() => answer({ token: 'a' }), () => answer({ token: 'b' })];
  await tokens.refreshFileToken();
  vi.setSystemTime(Date.now() + 600 * MINUTE);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(tokens.currentFileToken()).toBe('b');
});
