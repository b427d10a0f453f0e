/*
 * Carries out the OAuth authorisation code flow with PKCE. The caller makes secrets, opens the
 * address built from them, and later trades the returned code together with the same verifier.
 * Failures to get a session from the exchange are thrown as SignInError.
 */
import { rootURLForServer } from '../../config/service-root';
import { localized } from '../../intl';
import { fetchFromAnywhere } from '../../platform/http-client';
import { portalOrigin } from '../kestova-portal';
import { SignInError } from './sign-in-error';

/** What the page that comes back must know of the one that has left. Each attempt has its own. */
export interface SignInSecrets {
  /**
   * Goes out in the address and comes back with the code. exchangeCode does not take it, so the
   * caller compares it beforehand.
   */
  readonly state: string;
  /**
   * Stays here until the exchange; the address carries only its hash.
   */
  readonly verifier: string;
}

/** The program that asks, and where the person comes back to it. */
export interface SignInClient {
  readonly clientId: string;
  readonly redirectUri: string;
}

export function newSignInSecrets(): SignInSecrets {
  // 48 bytes make 64 characters, and the default 32 make 43 without padding. PKCE allows a
  // verifier 43 to 128.
  return { state: randomToken(), verifier: randomToken(48) };
}

/** The service's page on which the person signs in. */
export async function authorisationURL(
  { clientId, redirectUri }: SignInClient,
  { state, verifier }: SignInSecrets,
): Promise<string> {
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    scope: 'mail',
    state,
    code_challenge: await codeChallengeS256(verifier),
    code_challenge_method: 'S256',
  });
  return `${portalOrigin()}/oauth/authorize?${query}`;
}

/** Trades the code that the person has brought back for an identity with its token. */
export async function exchangeCode<Identity extends { readonly token: string }>(
  { clientId, redirectUri }: SignInClient,
  { code, verifier }: { readonly code: string; readonly verifier: string },
): Promise<Identity> {
  // The redirect address and client id have to be those the authorisation address was built with.
  const body = JSON.stringify({ code, codeVerifier: verifier, redirectUri, clientId });
  const headers = { 'Content-Type': 'application/json' };
  const address = `${rootURLForServer('identity')}/v1/auth/oauth`;
  const response = await fetchFromAnywhere(address, { method: 'POST', headers, body }).catch(() => {
    throw new SignInError(
      'exchange',
      localized(
        'Could not reach Quenby to finish signing in. Check your connection and try again.',
      ),
    );
  });
  // A body that is no JSON becomes an empty object, and Object() does the same for null, so the
  // reads below cannot throw.
  const answer = Object(await response.json().catch(() => ({})));
  if (!response.ok) {
    // Has a kind of its own, so that callers can tell it from a failed exchange.
    if (answer.hint === 'two_factor_required') {
      throw new SignInError('security-setup', 'security setup required');
    }
    const refusal = answer.error || localized('Could not sign in (%@).', response.status);
    throw new SignInError('exchange', refusal);
  }
  if (!answer.token) {
    throw new SignInError('exchange', localized('Quenby returned no session. Please try again.'));
  }
  // Only the token has been checked; other fields of Identity are as the service sent them.
  return answer;
}

export function randomToken(byteLength = 32): string {
  return base64url(crypto.getRandomValues(new Uint8Array(byteLength)));
}

export async function codeChallengeS256(verifier: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier));
  return base64url(new Uint8Array(digest));
}

/**
 * Base64 with "-" and "_" for "+" and "/" and no "=", so the text needs no escaping in an address.
 */
export function base64url(bytes: Uint8Array): string {
  const text = btoa(String.fromCharCode(...bytes));
  return text.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}
