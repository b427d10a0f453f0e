import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import { localized } from '../language/localized';
import { textOfError } from '../mail/engine-errors';
import type { Mailbox } from '../mailboxes/mailboxes';
import { html } from './markup';
import { answerPage, redirect } from './page';
import { portalLinks } from './portal-links';
import { isOwnForm, type Visitor } from './portal-visits';
import { personOrSignIn } from './sign-in-page';

/** GET /portal/mail: the person's mailboxes, and how they fare. */
export function showMailboxes(exchange: Exchange): void {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { mailboxes } = exchange.service;
  const mine = mailboxes.of(visitor.personId);
  const offered = mailboxes.offeredTo(visitor.personId);
  answerPage(exchange.response, {
    title: localized('Mailboxes'),
    isWide: true,
    content: html`${
        mine.length === 0 && html`<p class="quiet">${localized('No mailboxes yet.')}</p>`
      }
      <ul>
        ${mine.map(mailbox => mailboxLine(exchange, mailbox))}
      </ul>
      ${
        offered.length > 0 &&
        html`<p class="quiet">
          ${localized('Mailboxes you run on Kestova that are not in your mail yet.')}
        </p>`
      }
      <ul>
        ${offered.map(mailbox => offerLine(mailbox, visitor))}
      </ul>
      ${portalLinks(visitor)}`,
  });
}

function mailboxLine({ service }: Exchange, { id, emailAddress }: Mailbox) {
  const users = service.mailboxes
    .peopleOf(id)
    .flatMap(personId => service.people.get(personId)?.emailAddress ?? []);
  const { trouble } = service.engines.of(id);
  return html`<li>
    <span>
      ${emailAddress}
      <small>${localized('Used by %@', users.join(', '))}</small>
      ${trouble !== undefined && html`<small class="wrong">${textOfError(trouble)}</small>`}
    </span>
    <a href="/portal/mailbox?id=${id}">${localized('Edit')}</a>
  </li>`;
}

function offerLine({ id, emailAddress }: Mailbox, { formToken }: Visitor) {
  return html`<li>
    ${emailAddress}
    <form method="post" action="/portal/mail">
      <input type="hidden" name="token" value="${formToken}" />
      <button class="small" name="add" value="${id}">${localized('Add')}</button>
    </form>
  </li>`;
}

/** POST /portal/mail: adds a mailbox that is offered to the person. */
export async function addToMail(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { service, request, response } = exchange;
  const form = await readForm(request);
  if (isOwnForm(visitor, form)) service.mailboxes.add(visitor.personId, form.get('add') ?? '');
  redirect(response, '/portal/mail');
}
