import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import { localized } from '../language/localized';
import { NotAccepted } from '../not-accepted';
import { SHORTEST_PASSWORD } from '../people/people';
import { shutOutEverywhere } from '../sign-in/shut-out';
import { personWithPassword } from './limited-tries';
import { html } from './markup';
import { answerPage, redirect } from './page';
import { portalLinks } from './portal-links';
import { isOwnForm, type SignedIn, type Visitor } from './portal-visits';
import { personOrSignIn } from './sign-in-page';
import { placesOf, shutOut, type SignedInPlace } from './signed-in-places';

/** GET /portal/security: the person's password, and where they are signed in. */
export function showSecurity(exchange: Exchange): void {
  const visitor = personOrSignIn(exchange);
  if (visitor) answerWithSecurity(exchange, visitor);
}

function answerWithSecurity(exchange: Exchange, visitor: SignedIn, wrong?: string): void {
  const { people, secondFactors } = exchange.service;
  const { emailAddress } = people.get(visitor.personId)!;
  const places = placesOf(exchange.service, visitor.personId);
  const former = places.filter(({ session }) => !session);
  answerPage(exchange.response, {
    title: localized('Security'),
    status: wrong === undefined ? 200 : 400,
    isWide: true,
    content: html`<p class="quiet">${emailAddress}</p>
      ${wrong !== undefined && html`<p class="wrong" role="alert">${wrong}</p>`}
      <h2>${localized('Signed in')}</h2>
      ${former.length === places.length && html`<p class="quiet">${localized('Nowhere but on these pages.')}</p>`}
      <ul>
        ${places.filter(({ session }) => session).map(place => placeLine(exchange, place, visitor))}
      </ul>
      ${
        former.length > 0 &&
        html`<h2>${localized('Other computers with a password for mail')}</h2>
          <p class="quiet">
            ${localized(
              'Revoking one of them signs out all your computers, since it could be any of them.',
            )}
          </p>`
      }
      <ul>
        ${former.map(place => placeLine(exchange, place, visitor))}
      </ul>
      ${passwordForm(emailAddress, visitor)}
      <h2>${localized('One-time codes')}</h2>
      <p>
        ${
          secondFactors.has(visitor.personId)
            ? localized('Needed beside your password.')
            : localized('Not needed.')
        }
        <a href="/portal/second-factor">${localized('Edit')}</a>
      </p>
      ${portalLinks(visitor)}`,
  });
}

function passwordForm(emailAddress: string, { formToken }: Visitor) {
  return html`<h2>${localized('Password')}</h2>
    <form method="post" action="/portal/security">
      <input type="hidden" name="token" value="${formToken}" />
      <input type="hidden" name="email" value="${emailAddress}" autocomplete="username" />
      <label
        >${localized('Your password now')}
        <input name="password" type="password" autocomplete="current-password" required />
      </label>
      <label
        >${localized('A new password')}
        <input
          name="new-password"
          type="password"
          minlength="${SHORTEST_PASSWORD}"
          autocomplete="new-password"
          required
        />
      </label>
      ${signOutNote()}
      <div class="actions"><button>${localized('Change password')}</button></div>
    </form>`;
}

function placeLine(
  { service }: Exchange,
  { id, session, passwords }: SignedInPlace,
  { formToken }: Visitor,
) {
  const [latest] = passwords;
  const mailboxIds = new Set(passwords.map(({ mailboxId }) => mailboxId));
  const addresses = [...mailboxIds].map(each => service.mailboxes.get(each)!.emailAddress);
  const usedAt = Math.max(session?.usedAt ?? 0, latest?.usedAt ?? 0);
  return html`<li>
    <span>
      ${latest?.label ?? (session?.client === 'web' ? (session.browser ?? localized('A browser')) : localized('A computer'))}
      ${addresses.length > 0 && html`<small>${addresses.join(', ')}</small>`}
      <small>
        ${
          session
            ? localized('Since %1$@, last used on %2$@', dayOf(session.createdAt), dayOf(usedAt))
            : localized('Last used on %@', dayOf(usedAt))
        }
      </small>
    </span>
    <form method="post" action="/portal/security">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="small" name="${latest ? 'computer' : 'session'}" value="${id}">
        ${latest ? localized('Revoke') : localized('Sign out')}
      </button>
    </form>
  </li>`;
}

/** POST /portal/security: changes the password, ends one of the person's sessions, or shuts out a computer. */
export async function changeSecurity(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { service, request, response } = exchange;
  const form = await readForm(request);
  if (isOwnForm(visitor, form)) {
    try {
      if (form.has('new-password')) await changePassword(exchange, visitor, form);
    } catch (error) {
      if (!(error instanceof NotAccepted)) throw error;
      return answerWithSecurity(exchange, visitor, error.message);
    }
    const id = form.get('session') ?? form.get('computer');
    const place = placesOf(service, visitor.personId).find(each => each.id === id);
    if (place) shutOut(exchange, visitor, place);
  }
  redirect(response, '/portal/security');
}

async function changePassword(
  exchange: Exchange,
  { personId }: SignedIn,
  form: URLSearchParams,
): Promise<void> {
  const { service, response } = exchange;
  const { people, portal, database } = service;
  const { emailAddress } = people.get(personId)!;
  const person = await personWithPassword(exchange, emailAddress, form.get('password') ?? '');
  if (!person) throw new NotAccepted(localized('That is not your password now.'));
  const save = await people.prepare(emailAddress, form.get('new-password') ?? '');
  database.write(() => {
    save();
    // Whoever has used the old one needs the new one.
    shutOutEverywhere(service, personId, { computersToo: form.has('computers') });
    portal.signIn(response, personId, { justNow: false });
  });
}

/** Below a form that makes it harder to sign in: whoever is in already has to come back the new way. */
export function signOutNote() {
  return html`<p class="quiet">
      ${localized('You will be signed out everywhere but on these pages.')}
    </p>
    <label class="choice">
      <input type="checkbox" name="computers" checked />
      ${localized('Computers get no more mail either, until you sign in there again')}
    </label>`;
}

/** As everybody reads it, whatever their language. */
function dayOf(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}
