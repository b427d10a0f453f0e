/*
 * Tests signing in on the desktop and fetching mailbox passwords, with the browser's return and
 * the service both faked. comeBack decides what the browser hands back, answers what the service
 * replies, and asked collects each request for the checks. The sign-in modules themselves are
 * real, so the tests cover their work together.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { mailboxesForThisComputer, signInWithKestovaOnDesktop } from './desktop-sign-in';
import { describeSignInError } from './sign-in-error';

/** What the person's browser brings back, given the state that it was sent with. */
let comeBack: (state: string) => object;
// Starting the loopback yields port 4321, which reappears in the redirect address. Any other
// channel receives the sign-in address, from which the state is read so that comeBack can return
// it or a wrong one.
vi.mock('../../platform/application-requests', () => ({
  async askApplication(channel: string, address: string) {
    if (channel === 'kestova-loopback:start') return { port: 4321 };
    return comeBack(new URL(address).searchParams.get('state')!);
  },
}));
/** The service's answers by the end of the path. */
let answers: Record<string, Response>;
/**
 * Emptied in place after each test, since the mock goes on pushing to this same array.
 */
const asked: { path: string; body: any; authorization: string | null }[] = [];
// A path that matches no ending in answers throws, as fetch does without a connection.
vi.mock('../../platform/http-client', () => ({
  async fetchFromAnywhere(address: string, { body, headers }: RequestInit) {
    const path = new URL(address).pathname;
    const authorization = new Headers(headers).get('Authorization');
    asked.push({ path, body: body && JSON.parse(body as string), authorization });
    const answer = Object.entries(answers).find(([end]) => path.endsWith(end))?.[1];
    if (!answer) throw new TypeError('Offline');
    return answer;
  },
}));
// Storage in which no key is found.
vi.stubGlobal('localStorage', { getItem: () => null });
afterEach(() => void asked.splice(0));

it('trades the code for an identity, with the secret that only this computer knows', async () => {
  comeBack = state => ({ code: 'c', state });
  answers = { oauth: Response.json({ token: 't', id: 'i' }) };
  expect(await signInWithKestovaOnDesktop()).toEqual({ token: 't', id: 'i' });
  const [{ body, authorization } = { body: {}, authorization: '' }] = asked;
  expect(body).toMatchObject({ code: 'c', redirectUri: 'http://127.0.0.1:4321/callback' });
  // The verifier's 48 random bytes, at four characters for three bytes.
  expect(body.codeVerifier).toHaveLength(64);
  // Nobody is signed in yet, so the exchange carries no token.
  expect(authorization).toBeNull();
});

// The last two cases bring no matching state: one has a foreign state, the other none at all.
it.each([
  [{ error: 'access_denied' }, 'Sign-in was cancelled.'],
  [{ error: 'timeout' }, 'Signing in took too long. Please try again.'],
  [{ error: 'server_error', error_description: 'Closed today.' }, 'Closed today.'],
  [{ code: 'c', state: 'of another attempt' }, 'That sign-in link has expired'],
  [{}, 'That sign-in link has expired'],
])('says of %j why nobody is signed in', async (result, message) => {
  comeBack = () => result;
  const error = await signInWithKestovaOnDesktop().catch(reason => reason);
  expect(describeSignInError(error).message).toContain(message);
  // Each of these is refused before any request, so a code with the wrong state is never traded.
  expect(asked).toEqual([]);
});

it('goes on with the other mailboxes when one has no password yet', async () => {
  const mailbox = (accountId: string) => ({ accountId, emailAddress: `${accountId}@example.org` });
  // Ann's answer holds no password and Ben has no answer at all, which throws. Both end up in
  // failed, and Cleo, who comes after them, still gets hers.
  answers = {
    accounts: Response.json(['ann', 'ben', 'cleo'].map(mailbox)),
    'ann/device-credential': Response.json({}),
    'cleo/device-credential': Response.json({ password: 'p' }),
  };
  const { mailboxes, failed } = await mailboxesForThisComputer({ token: 't' }, 'Quenby on desk');
  expect(mailboxes).toMatchObject([{ accountId: 'cleo', password: 'p' }]);
  expect(failed).toEqual(['ann@example.org', 'ben@example.org']);
  expect(asked.at(-1)).toMatchObject({ body: { deviceLabel: 'Quenby on desk' } });
  // The token goes as the user name of Basic authorisation with an empty password, hence the
  // colon, and it is the one passed in.
  expect(asked.map(({ authorization }) => authorization)).toEqual(
    asked.map(() => `Basic ${btoa('t:')}`),
  );
});
