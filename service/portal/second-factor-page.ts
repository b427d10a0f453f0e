import { renderSVG } from 'uqr';
import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import { localized } from '../language/localized';
import { NotAccepted } from '../not-accepted';
import { factorAddress, newFactorSecret } from '../people/second-factors';
import { lacksSecondFactor } from '../sign-in/second-factor';
import { shutOutEverywhere } from '../sign-in/shut-out';
import { personWithPassword } from './limited-tries';
import { html, Markup } from './markup';
import { answerPage, redirect } from './page';
import { portalLinks } from './portal-links';
import { isOwnForm, type SignedIn } from './portal-visits';
import { signOutNote } from './security-page';
import { personOrSignIn } from './sign-in-page';

/** GET /portal/second-factor: where the person begins or ends to need one-time codes. */
export function showSecondFactor(exchange: Exchange): void {
  const visitor = personOrSignIn(exchange);
  if (visitor) answerWithForm(exchange, visitor, newFactorSecret());
}

/** POST /portal/second-factor */
export async function changeSecondFactor(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { service, request, response } = exchange;
  const { people, secondFactors } = service;
  const { personId } = visitor;
  const form = await readForm(request);
  if (!isOwnForm(visitor, form)) return redirect(response, '/portal/second-factor');
  const secret = form.get('secret');
  try {
    const { emailAddress } = people.get(personId)!;
    const person = await personWithPassword(exchange, emailAddress, form.get('password') ?? '');
    if (!person) throw new NotAccepted(localized('That is not your password now.'));
    // On their way to their mail.
    const justNow = lacksSecondFactor(service, personId);
    if (secret === null) secondFactors.remove(personId);
    else if (secondFactors.add(personId, secret, form.get('code') ?? '')) {
      shutOutEverywhere(service, personId, { computersToo: form.has('computers') });
      service.portal.signIn(response, personId, { justNow });
    } else {
      throw new NotAccepted(
        localized('That code is not right, or was used before. Please try the next one.'),
      );
    }
    redirect(response, '/portal/security');
  } catch (error) {
    if (!(error instanceof NotAccepted)) throw error;
    answerWithForm(exchange, visitor, secret ?? newFactorSecret(), error.message);
  }
}

function answerWithForm(
  { service, response }: Exchange,
  visitor: SignedIn,
  secret: string,
  wrong?: string,
): void {
  const isOn = service.secondFactors.has(visitor.personId);
  const { emailAddress } = service.people.get(visitor.personId)!;
  answerPage(response, {
    title: localized('One-time codes'),
    status: wrong === undefined ? 200 : 400,
    content: html`<form method="post" action="/portal/second-factor">
        <input type="hidden" name="token" value="${visitor.formToken}" />
        ${
          isOn
            ? html`<p class="quiet">${localized('You sign in with your password and a code.')}</p>`
            : codeFields(emailAddress, secret)
        }
        <label
          >${localized('Your password now')}
          <input name="password" type="password" autocomplete="current-password" required />
        </label>
        ${wrong !== undefined && html`<p class="wrong" role="alert">${wrong}</p>`}
        ${!isOn && signOutNote()}
        <div class="actions">
          <button class="${isOn ? '' : 'main'}">
            ${isOn ? localized('Stop asking for codes') : localized('Continue')}
          </button>
        </div>
      </form>
      ${portalLinks(visitor)}`,
  });
}

function codeFields(emailAddress: string, secret: string) {
  const address = factorAddress(emailAddress, secret);
  return html`<p class="quiet">
      ${localized(
        'Scan this with the program for one-time codes on your telephone. From then on you need a code each time you sign in.',
      )}
    </p>
    <div class="picture">${new Markup(renderSVG(address))}</div>
    <p><small>${localized('Or type it there: %@', secret.replace(/.{4}(?=.)/g, '$& '))}</small></p>
    <input type="hidden" name="secret" value="${secret}" />
    <label
      >${localized('The code that it shows')}
      <input name="code" inputmode="numeric" autocomplete="one-time-code" required />
    </label>`;
}
