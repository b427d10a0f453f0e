import { textOfError } from '../mail/engine-errors';
import type { Exchange } from '../http/exchange';
import type { Mailbox } from '../mailboxes/mailboxes';
import { html } from './markup';
import { answerPage } from './page';
import { portalLinks } from './security-page';
import { personOrSignIn } from './sign-in-page';

/** GET /portal/mail: the person's mailboxes, and how they fare. */
export function showMailboxes(exchange: Exchange): void {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const { mailboxes } = exchange.service;
  const mine = mailboxes.of(visitor.personId);
  const offered = mailboxes.offeredTo(visitor.personId);
  answerPage(exchange.response, {
    title: 'Mailboxes',
    isWide: true,
    content: html`${
        mine.length === 0 && html`<p class="quiet">There is no mailbox in your mail yet.</p>`
      }
      <ul>
        ${mine.map(mailbox => mailboxLine(exchange, mailbox))}
      </ul>
      ${offered.length > 0 && html`<h2>Not in your mail yet</h2>`}
      <ul>
        ${offered.map(({ emailAddress }) => html`<li>${emailAddress}</li>`)}
      </ul>
      ${portalLinks(visitor)}`,
  });
}

function mailboxLine({ service }: Exchange, { id, emailAddress }: Mailbox) {
  const users = service.mailboxes
    .peopleOf(id)
    .flatMap(personId => service.people.get(personId)?.emailAddress ?? []);
  const { error } = service.engines.of(id);
  return html`<li>
    <span>
      ${emailAddress}
      <small>Used by ${users.join(', ')}</small>
      ${error !== undefined && html`<small class="wrong">${textOfError(error)}</small>`}
    </span>
  </li>`;
}
