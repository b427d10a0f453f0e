import { DESKTOP_CLIENT_ID } from '../../config/service-addresses';
import type { Identity } from '../../flux/stores/identity-store';
import { localized } from '../../intl';
import { askApplication, type SignInResult } from '../../platform/application-requests';
import { tellService } from './ask-service';
import { authorisationURL, exchangeCode, newSignInSecrets } from './authorisation-code';
import { SignInError } from './sign-in-error';

/** A mailbox of the person, with the password by which this computer opens it. */
export interface MailboxOfComputer {
  readonly accountId: string;
  readonly emailAddress: string;
  readonly displayName?: string;
  readonly password: string;
}

type SignedInIdentity = Identity & { readonly token: string };

/** Sends the person to the service in their own browser, and waits until they come back. */
export async function signInWithKestovaOnDesktop(): Promise<SignedInIdentity> {
  const secrets = newSignInSecrets();
  const { port } = await askApplication('kestova-loopback:start');
  const client = {
    clientId: DESKTOP_CLIENT_ID,
    redirectUri: `http://127.0.0.1:${port}/callback`,
  };
  const address = await authorisationURL(client, secrets);
  const code = codeOf(await askApplication('kestova-loopback:wait', address), secrets.state);
  const { verifier } = secrets;
  return exchangeCode<SignedInIdentity>(client, { code, verifier });
}

function codeOf(result: SignInResult, expectedState: string): string {
  const { code, state, error, error_description } = result;
  if (error === 'timeout') {
    throw new SignInError('generic', localized('Signing in took too long. Please try again.'));
  }
  if (error === 'access_denied') throw new SignInError('cancelled', error);
  if (error) {
    const reason = error_description || localized('Kestova did not finish signing you in.');
    throw new SignInError('generic', reason);
  }
  if (!code || !state || state !== expectedState) throw new SignInError('state', 'state mismatch');
  return code;
}

/** Each mailbox gets a password of its own for this computer. `failed` has the addresses of the others. */
export async function mailboxesForThisComputer(
  { token }: Pick<SignedInIdentity, 'token'>,
  deviceLabel: string,
): Promise<{ mailboxes: readonly MailboxOfComputer[]; failed: readonly string[] }> {
  const headers = { Accept: 'application/json' };
  const response = await tellService('/v1/accounts', { headers }, token);
  if (!response.ok) {
    const refusal = localized('Could not list your mailboxes (%@).', response.status);
    throw new SignInError('exchange', refusal);
  }
  const mailboxes: MailboxOfComputer[] = [];
  const failed: string[] = [];
  for (const { accountId, emailAddress, displayName } of await response.json()) {
    const path = `/v1/accounts/${encodeURIComponent(accountId)}/device-credential`;
    const body = JSON.stringify({ deviceLabel });
    const password = await tellService(path, { method: 'POST', headers, body }, token)
      .then(async answer => (answer.ok ? (await answer.json()).password : undefined))
      .catch(() => undefined);
    if (password) mailboxes.push({ accountId, emailAddress, displayName, password });
    else failed.push(emailAddress);
  }
  return { mailboxes, failed };
}
