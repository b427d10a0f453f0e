import { Secret, TOTP } from 'otpauth';
import { expect, it } from 'vitest';
import { DESKTOP_CLIENT_ID, WEB_CLIENT_ID } from '../../app/src/config/service-addresses';
import { FormBrowser, ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();
const ann = { email: 'ann@example.org', password: 'ann-secret' };
const HALF_MINUTE = 30_000;

const authorizePath = (clientId: string, redirectUri: string) =>
  `/oauth/authorize?${new URLSearchParams({
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    state: 's',
    code_challenge: 'iMnq5o6zALKXGivsnlom_0F5_WYda32GHkxlV7mq7hQ',
    code_challenge_method: 'S256',
  })}`;

/** Of the page on which somebody begins to need them. `wait`: in milliseconds. */
function codesFor({ page }: FormBrowser) {
  const secret = Secret.fromBase32(/name="secret" value="(\w+)"/.exec(page)![1]!);
  return (wait: number) => new TOTP({ secret }).generate({ timestamp: Date.now() + wait });
}

it('asks for a code beside the password, and takes each once', async () => {
  const browser = new FormBrowser(bed.site);
  await browser.open('/portal/second-factor');
  await browser.submit(ann);
  const codeIn = codesFor(browser);
  const used = codeIn(0);
  await browser.submit({ code: 'abcdef', password: ann.password });
  expect(browser.page).toContain('That code is not right');
  await browser.submit({ code: used, password: ann.password });
  expect(browser.page).toContain('Needed beside your password.');
  // The tab with the mail has just been signed out, and somebody else may sit there next.
  await browser.open(authorizePath(WEB_CLIENT_ID, `${bed.site}/auth/callback`));
  expect(browser.page).toContain('Sign in to Kestova');

  const other = new FormBrowser(bed.site);
  await other.open('/portal/mail');
  await other.submit(ann);
  await other.submit({ code: used });
  expect(other.page).toContain('That code is not right, or was used before.');
  await other.open('/portal/mail');
  expect(other.page).toContain('Sign in to Kestova');
  await other.submit(ann);
  await other.submit({ code: codeIn(HALF_MINUTE) });
  expect(other.page).toContain('Mailboxes');

  // The password that was given for this one does not count any more.
  const late = new FormBrowser(bed.site);
  await late.open('/portal/mail');
  await late.submit(ann);
  await browser.open('/portal/security');
  await browser.submit({ password: ann.password, 'new-password': 'longer secret' });
  await late.submit({ code: codeIn(0) });
  expect(late.page).toContain('That took too long.');

  await bed.run(['person', ann.email, '--no-second-factor'], ann.password);
  const third = new FormBrowser(bed.site);
  await third.open('/portal/mail');
  await third.submit(ann);
  expect(third.page).toContain('Mailboxes');
});

it('tells programs that codes are missing where everybody needs them, and goes on with these', async () => {
  await bed.stop();
  await bed.start(['--second-factor']);
  const browser = new FormBrowser(bed.site);
  await browser.open(authorizePath(WEB_CLIENT_ID, `${bed.site}/auth/callback`));
  await browser.submit(ann);
  await browser.submit({ choice: 'continue' });
  expect(new URL(browser.address).searchParams.get('hint')).toBe('two_factor_required');

  const redirectUri = 'http://127.0.0.1:4000/callback';
  await browser.open(authorizePath(DESKTOP_CLIENT_ID, redirectUri));
  await browser.submit({ choice: 'continue' });
  const code = new URL(browser.address).searchParams.get('code');
  const body = { code, codeVerifier: 'verifier', redirectUri, clientId: DESKTOP_CLIENT_ID };
  expect(await bed.ask('POST /v1/auth/oauth', { body })).toEqual({
    status: 403,
    json: { error: expect.any(String), hint: 'two_factor_required' },
  });

  // On their way to their mail, nobody has to wait for the next code.
  await browser.open('/portal/second-factor');
  await browser.submit({ code: codesFor(browser)(0), password: ann.password });
  await browser.open(authorizePath(DESKTOP_CLIENT_ID, redirectUri));
  expect(browser.page).toContain('Continue as ann@example.org?');
});
