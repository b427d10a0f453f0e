/*
 * Plays the browser with real requests to the loopback server, and records in a list which
 * addresses would have been opened. The cases follow a sign-in from start through wait to its
 * single result, then the ways in which it ends without one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PORTAL_ORIGINS } from '../config/service-addresses';
import { SignInLoopback } from './sign-in-loopback';

const ADDRESS = `${PORTAL_ORIGINS.production}/oauth/authorize?client_id=quenby`;

let opened: string[];
let loopback: SignInLoopback;

beforeEach(() => {
  opened = [];
  loopback = new SignInLoopback(async address => void opened.push(address));
});
afterEach(async () => {
  vi.useRealTimers();
  // A refused address ends the current listener with its timer and server. Without a listener it
  // does nothing.
  await loopback.wait('not an address'); // ends whatever still listens
});

it.each([
  // what the browser brings back, what the person reads, what the page gets
  ['code=c&state=s', 'You are signed in', { code: 'c', state: 's' }],
  ['error=access_denied&state=s', 'Sign-in did not finish', { error: 'access_denied', state: 's' }],
  ['code=', 'You are signed in', {}],
])('brings "%s" back', async (query, title, result) => {
  const { port } = await loopback.start();
  const waiting = loopback.wait(ADDRESS);
  // Another path does not use up the one answer.
  expect((await fetch(`http://127.0.0.1:${port}/favicon.ico`)).status).toBe(404);
  const response = await fetch(`http://127.0.0.1:${port}/callback?${query}`);
  expect(await response.text()).toContain(`<h1>${title}</h1>`);
  expect(await waiting).toEqual(result);
  expect(opened).toEqual([ADDRESS]);
  expect(await loopback.wait(ADDRESS)).toEqual({ error: 'not_started' });
});

it.each([[`https://example.com/?${ADDRESS}`], [`${PORTAL_ORIGINS.production}/elsewhere`], [null]])(
  'does not open %j',
  async address => {
    await loopback.start();
    expect(await loopback.wait(address)).toEqual({ error: 'bad_authorize_url' });
    expect(await loopback.wait(ADDRESS)).toEqual({ error: 'not_started' });
    expect(opened).toEqual([]);
  },
);

it('answers whoever waits when somebody else begins, and when nobody returns', async () => {
  // The limit starts to run as the listener is made, so the clock must be replaced before start.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await loopback.start();
  // This call is bound to its listener at once, so the next start ends this one and not its own.
  const first = loopback.wait(ADDRESS);
  await loopback.start();
  expect(await first).toEqual({ error: 'superseded' });
  const second = loopback.wait(ADDRESS);
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(await second).toEqual({ error: 'timeout' });
});
