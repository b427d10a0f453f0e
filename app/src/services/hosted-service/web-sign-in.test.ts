// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://mail.example/auth/callback" }
import { hash } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { describeSignInError } from './sign-in-error';
import { storedIdentity } from './stored-identity';
import { completeKestovaSignIn, parseCallback, prepareKestovaSignIn } from './web-sign-in';

const MINUTE = 60_000;
const person = {
  id: 'i',
  token: 't',
  emailAddress: 'a@example.com',
  firstName: 'A',
  lastName: 'B',
};
const fetch = vi.fn<(address: string, options: RequestInit) => Promise<Response>>();

beforeEach(() => {
  vi.stubGlobal('fetch', fetch);
  vi.stubGlobal('isSecureContext', true);
  fetch.mockReset().mockImplementation(async () => Response.json({ other: 'x', ...person }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
});

/** What the service gets to see, as it comes back with it. */
async function leave(returnTo?: string, now = 0) {
  const address = new URL(await prepareKestovaSignIn({ returnTo, now }));
  return Object.fromEntries(address.searchParams);
}

it('proves to the service that the page which comes back is the one that left', async () => {
  const { state, code_challenge, redirect_uri } = await leave('/?mailto=x');
  const outcome = await completeKestovaSignIn({ code: 'c', state }, MINUTE);
  expect(outcome).toEqual({ identity: person, returnTo: '/?mailto=x' });
  expect(storedIdentity()).toEqual(person);
  const [, { body }] = fetch.mock.lastCall!;
  const { codeVerifier, ...sent } = JSON.parse(body as string);
  expect(hash('sha256', codeVerifier, 'base64url')).toBe(code_challenge);
  expect(sent).toMatchObject({ code: 'c', redirectUri: redirect_uri });
  // The same address again, by going back.
  await expect(completeKestovaSignIn({ code: 'c', state }, MINUTE)).rejects.toThrow('state');
});

it.each(['//other', '/\\other', 'other', undefined, '/auth/callback?x=1'])(
  'never leads to %j behind the sign-in',
  async returnTo => {
    const { state } = await leave(returnTo);
    expect((await completeKestovaSignIn({ code: 'c', state }, 0)).returnTo).toBe('/');
  },
);

it.each([
  ['another state', { state: 'x'.repeat(43) }, 0, 'has expired or was opened in another tab'],
  ['an old sign-in', {}, 30 * MINUTE + 1, 'has expired or was opened in another tab'],
  ['no code', { code: undefined }, 0, 'did not return a sign-in code'],
  ['a cancelled sign-in', { error: 'access_denied' }, 0, 'was cancelled'],
  ['no mailbox', { error: 'invalid_scope' }, 0, 'has no mailbox to open'],
  ['a missing key', { error: 'x', hint: 'security_key_required' }, 0, 'sign-in security'],
  ['another error', { error: 'x', errorDescription: 'Too late' }, 0, 'sign you in (Too late)'],
])('explains %s', async (_case, change, now, text) => {
  const { state } = await leave();
  const signIn = completeKestovaSignIn({ code: 'c', state, ...change }, now);
  const { message } = describeSignInError(await signIn.catch(error => error));
  expect(message).toContain(text);
  expect(storedIdentity()).toBeNull();
});

it.each([
  [Response.json({ hint: 'two_factor_required' }, { status: 403 }), 'sign-in security'],
  [Response.json({ error: 'Too late.' }, { status: 400 }), 'Too late.'],
  [new Response('', { status: 502 }), 'Could not sign in (502).'],
  [new Response('<html>'), 'Quenby returned no session.'],
  [null, 'Could not reach Quenby'],
])('explains why the service gives no identity', async (answer, text) => {
  const { state } = await leave();
  fetch.mockImplementation(async () => answer ?? Promise.reject(new TypeError('offline')));
  const failure = await completeKestovaSignIn({ code: 'c', state }, 0).catch(error => error);
  expect(describeSignInError(failure).message).toContain(text);
});

it.each([
  ['/auth/callback/?code=c&state=', { code: 'c' }],
  ['/auth/callback/x?code=c', null],
  ['/?code=c', null],
])('recognises %s', (path, expected) => {
  const callback = parseCallback(`https://mail.example${path}`);
  expect(callback && JSON.parse(JSON.stringify(callback))).toEqual(expected);
});
