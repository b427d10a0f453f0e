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
  const { people, sessions } = exchange.service;
  const { emailAddress } = people.get(visitor.personId)!;
  const open = sessions.ofPerson(visitor.personId);
  answerPage(exchange.response, {
    title: 'Security',
    isWide: true,
    content: html`<p class="quiet">${emailAddress}</p>
      <h2>Signed in</h2>
      ${open.length === 0 && html`<p class="quiet">Nowhere but on these pages.</p>`}
      <ul>
        ${open.map(session => sessionLine(session, visitor))}
      </ul>
      ${portalLinks(visitor)}`,
  });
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

/** POST /portal/security: ends one of the person's sessions. */
export async function endSession(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { service, request, response } = exchange;
  const form = await readForm(request);
  const isMine = service.sessions
    .ofPerson(visitor.personId)
    .some(({ id }) => id === form.get('session'));
  if (isMine && isOwnForm(visitor, form)) service.sessions.end(form.get('session')!);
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
