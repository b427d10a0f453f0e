import type { DevicePassword } from '../gateway/device-passwords';
import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import { NotAccepted } from '../not-accepted';
import { SHORTEST_PASSWORD } from '../people/people';
import type { Session } from '../people/sessions';
import { personWithPassword } from './limited-tries';
import { html } from './markup';
import { answerPage, redirect } from './page';
import { portalLinks } from './portal-links';
import { isOwnForm, type SignedIn, type Visitor } from './portal-visits';
import { personOrSignIn } from './sign-in-page';

/** GET /portal/security: the person's password, and where they are signed in. */
export function showSecurity(exchange: Exchange): void {
  const visitor = personOrSignIn(exchange);
  if (visitor) answerWithSecurity(exchange, visitor);
}

function answerWithSecurity(exchange: Exchange, visitor: SignedIn, wrong?: string): void {
  const { people, sessions, devicePasswords, secondFactors } = exchange.service;
  const { emailAddress } = people.get(visitor.personId)!;
  const open = sessions.ofPerson(visitor.personId);
  const computers = devicePasswords.ofPerson(visitor.personId);
  answerPage(exchange.response, {
    title: 'Security',
    status: wrong === undefined ? 200 : 400,
    isWide: true,
    content: html`<p class="quiet">${emailAddress}</p>
      ${wrong !== undefined && html`<p class="wrong" role="alert">${wrong}</p>`}
      <h2>Signed in</h2>
      ${open.length === 0 && html`<p class="quiet">Nowhere but on these pages.</p>`}
      <ul>
        ${open.map(session => sessionLine(session, visitor))}
      </ul>
      ${computers.length > 0 && html`<h2>Computers with a password for mail</h2>`}
      <ul>
        ${computers.map(computer => computerLine(exchange, computer, visitor))}
      </ul>
      ${passwordForm(emailAddress, visitor)}
      <h2>One-time codes</h2>
      <p>
        ${secondFactors.has(visitor.personId) ? 'Needed beside your password.' : 'Not needed.'}
        <a href="/portal/second-factor">Change</a>
      </p>
      ${portalLinks(visitor)}`,
  });
}

function passwordForm(emailAddress: string, { formToken }: Visitor) {
  return html`<h2>Password</h2>
    <form method="post" action="/portal/security">
      <input type="hidden" name="token" value="${formToken}" />
      <input type="hidden" name="email" value="${emailAddress}" autocomplete="username" />
      <label
        >Your password now
        <input name="password" type="password" autocomplete="current-password" required />
      </label>
      <label
        >A new password
        <input
          name="new-password"
          type="password"
          minlength="${SHORTEST_PASSWORD}"
          autocomplete="new-password"
          required
        />
      </label>
      <div class="actions"><button>Change password</button></div>
    </form>`;
}

function computerLine(
  { service }: Exchange,
  { id, mailboxId, label, usedAt }: DevicePassword,
  { formToken }: Visitor,
) {
  return html`<li>
    <span>
      ${label}
      <small
        >${service.mailboxes.get(mailboxId)!.emailAddress}, last used on ${dayOf(usedAt)}</small
      >
    </span>
    <form method="post" action="/portal/security">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="small" name="computer" value="${id}">Revoke</button>
    </form>
  </li>`;
}

function sessionLine({ id, client, createdAt, usedAt }: Session, { formToken }: Visitor) {
  return html`<li>
    <span>
      ${client === 'web' ? 'A browser' : 'A computer'}
      <small>Since ${dayOf(createdAt)}, last used on ${dayOf(usedAt)}</small>
    </span>
    <form method="post" action="/portal/security">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="small" name="session" value="${id}">Sign out</button>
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
    const session = service.sessions
      .ofPerson(visitor.personId)
      .find(({ id }) => id === form.get('session'));
    if (session) service.sessions.end(session.id);
    service.devicePasswords.revoke(visitor.personId, form.get('computer') ?? '');
    service.gateway.endRevoked();
  }
  redirect(response, '/portal/security');
}

async function changePassword(
  exchange: Exchange,
  { personId }: SignedIn,
  form: URLSearchParams,
): Promise<void> {
  const { people, portal, database } = exchange.service;
  const { emailAddress } = people.get(personId)!;
  const person = await personWithPassword(exchange, emailAddress, form.get('password') ?? '');
  if (!person) throw new NotAccepted('That is not your password now.');
  const save = await people.prepare(emailAddress, form.get('new-password') ?? '');
  database.write(() => {
    save();
    // Whoever has used the old one on these pages elsewhere needs the new one.
    portal.endAll(personId);
    portal.signIn(exchange.response, personId);
  });
}

/** As everybody reads it, whatever their language. */
function dayOf(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}
