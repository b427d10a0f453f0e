import type { DevicePassword } from '../gateway/device-passwords';
import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import type { Session } from '../people/sessions';
import { html } from './markup';
import { answerPage, redirect } from './page';
import { isOwnForm, type Visitor } from './portal-visits';
import { personOrSignIn } from './sign-in-page';

/** GET /portal/security: where the person is signed in. */
export function showSecurity(exchange: Exchange): void {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { people, sessions, devicePasswords } = exchange.service;
  const { emailAddress } = people.get(visitor.personId)!;
  const open = sessions.ofPerson(visitor.personId);
  const computers = devicePasswords.ofPerson(visitor.personId);
  answerPage(exchange.response, {
    title: 'Security',
    isWide: true,
    content: html`<p class="quiet">${emailAddress}</p>
      <h2>Signed in</h2>
      ${open.length === 0 && html`<p class="quiet">Nowhere but on these pages.</p>`}
      <ul>
        ${open.map(session => sessionLine(session, visitor))}
      </ul>
      ${computers.length > 0 && html`<h2>Computers with a password for mail</h2>`}
      <ul>
        ${computers.map(computer => computerLine(exchange, computer, visitor))}
      </ul>
      ${portalLinks(visitor)}`,
  });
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

/** POST /portal/security: ends one of the person's sessions, or shuts out a computer. */
export async function changeSecurity(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { service, request, response } = exchange;
  const form = await readForm(request);
  if (isOwnForm(visitor, form)) {
    const session = service.sessions
      .ofPerson(visitor.personId)
      .find(({ id }) => id === form.get('session'));
    if (session) service.sessions.end(session.id);
    service.devicePasswords.revoke(visitor.personId, form.get('computer') ?? '');
    service.gateway.endRevoked();
  }
  redirect(response, '/portal/security');
}

/** Below each page for people who are signed in. */
export function portalLinks({ formToken }: Visitor) {
  return html`<nav>
    <a href="/">Mail</a>
    <a href="/portal/mail">Mailboxes</a>
    <a href="/portal/security">Security</a>
    <form method="post" action="/portal/sign-out">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="link">Leave these pages</button>
    </form>
  </nav>`;
}

/** As everybody reads it, whatever their language. */
function dayOf(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}
