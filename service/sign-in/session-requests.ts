import { LIMIT_FOR_STRANGERS, readJson, textOf } from '../http/body';
import type { Answer, Exchange, PersonExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import { localized } from '../language/localized';
import { lacksSecondFactor } from './second-factor';
import { shutOutEverywhere } from './shut-out';
import { clientWithId } from './sign-in-clients';

/** POST /v1/auth/oauth: the program comes with the code that the person has brought back to it. */
export async function exchangeCode({ service, request }: Exchange): Promise<Answer> {
  const body = await readJson(request, LIMIT_FOR_STRANGERS);
  const client = clientWithId(textOf(body['clientId']));
  const result =
    client &&
    service.codes.exchange(textOf(body['code']), {
      client,
      redirectUri: textOf(body['redirectUri']),
      verifier: textOf(body['codeVerifier']),
    });
  if (!result) throw new Refusal(400, localized('That sign-in has expired. Please sign in again.'));
  if (lacksSecondFactor(service, result.personId)) {
    service.sessions.end(result.sessionId);
    throw new Refusal(403, 'Set up one-time codes first.', { hint: 'two_factor_required' });
  }
  return { ...service.people.get(result.personId), token: result.token };
}

/**
 * POST /v1/auth/logout. The browser also wants no more notifications, and to be asked for the password on the
 * service's pages, where one click on "Continue" would open the mail again.
 */
export async function signOut({ service, session, request }: PersonExchange): Promise<Answer> {
  const { pushEndpoint } = await readJson(request);
  service.pushSubscriptions.remove(session.personId, textOf(pushEndpoint));
  service.sessions.end(session.id);
  // Desktops sign in by way of a browser, and do not know its visit.
  if (session.client === 'desktop') service.portal.endAll(session.personId);
  else service.portal.signOut(request);
  return {};
}

/** POST /v1/auth/logout-all */
export function signOutEverywhere({ service, session }: PersonExchange): Answer {
  shutOutEverywhere(service, session.personId, { computersToo: false });
  return {};
}
