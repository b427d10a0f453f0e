/*
 * Sets up a service that has no people yet: whoever opens the secret link fills in one form, and
 * becomes its first person with a first mailbox. The secret lives in the memory of this process,
 * and both handlers check it before they do anything else. The POST first prepares the person and
 * the mailbox, which may take time or be refused, then saves both in a single write and signs the
 * person in. What is not accepted brings the form back with the reason and the typed values,
 * except for the passwords.
 */
import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import { notFound } from '../http/refusal';
import { localized } from '../language/localized';
import { prepareMailbox } from '../mailboxes/register-mailbox';
import { NotAccepted } from '../not-accepted';
import { certificateChoice, trustedIn } from '../portal/certificate-choice';
import { html } from '../portal/markup';
import { answerPage, redirect } from '../portal/page';
import { areEqual, newToken } from '../secrets';
import type { Service } from '../service';

/** Only whoever has started the service can read it. Each start makes another. */
const secret = newToken();

/** Where the first person sets up the service. */
export function firstPersonLink({ settings }: Service): string {
  return `${settings.site}/first/${secret}`;
}

/** GET /first/:secret. Opening it ends nothing: previews of links do that too. */
export function showFirstForm(exchange: Exchange): void {
  checkSecret(exchange);
  answerWithForm(exchange, new URLSearchParams());
}

/** POST /first/:secret */
export async function addFirstPerson(exchange: Exchange): Promise<void> {
  // Comes before the body is read: without the secret, nobody can make this service try a login on
  // a mail server.
  checkSecret(exchange);
  const { service, request, response } = exchange;
  const form = await readForm(request);
  const field = (name: string) => form.get(name) ?? '';
  try {
    // Gives back a function that adds the person later. All waiting happens in these two
    // preparations, because the write below takes a function that runs in one go.
    const addPerson = await service.people.prepare(
      field('email'),
      field('password'),
      field('name'),
    );
    // An empty field arrives as an empty string, so `||` is needed for the mailbox to fall back to
    // the address for signing in. The passwords are not trimmed, since a space can be part of
    // them.
    const { save: saveMailbox } = await prepareMailbox(service, {
      emailAddress: field('mailbox') || field('email'),
      password: field('mailbox-password'),
      displayName: field('name').trim(),
      imap: field('imap').trim(),
      smtp: field('smtp').trim(),
      trusted: trustedIn(form),
    });
    // Nothing in here awaits, so no other request can come between the check and the adding. Of
    // two people who have both passed the first check, the later one gets 404.
    const person = service.database.write(() => {
      // Somebody else may have had the link open too.
      checkSecret(exchange);
      const added = addPerson();
      const { id } = saveMailbox();
      // Offered and taken in one step: the first person need not accept their own mailbox.
      service.mailboxes.offer(added.id, id);
      service.mailboxes.add(added.id, id);
      return added;
    });
    // Only after the write, when the person exists, and before `redirect` answers with the same
    // response.
    service.portal.signIn(response, person.id);
    redirect(response, '/#sign-in');
  } catch (error) {
    // Only refusals that the person can do something about return to the form. Others go on to the
    // caller, among them the 404 of the second check.
    if (!(error instanceof NotAccepted)) throw error;
    answerWithForm(exchange, form, error);
  }
}

/**
 * Throws the same 404 for a wrong secret and for a right one that comes too late, so the answer
 * does not tell which it was.
 */
function checkSecret({ service, parts }: Exchange): void {
  if (service.people.areThere || !areEqual(parts['secret'] ?? '', secret)) throw notFound();
}

/** The password with which people sign in comes last: of two, Firefox remembers that one. */
function answerWithForm(
  { request, response }: Exchange,
  form: URLSearchParams,
  error?: NotAccepted,
): void {
  // Puts back what was typed. The password fields take no value from here, so both have to be
  // typed again after an error.
  const value = (name: string) => form.get(name) ?? '';
  // The status is 200 for the first showing and 400 after a refusal. An error also opens the part
  // with the servers, as the cause may be there.
  answerPage(response, {
    title: localized('Welcome to Quenby'),
    status: error === undefined ? 200 : 400,
    content: html`<p class="quiet">
        ${localized('Make your account, and add the first mailbox to it.')}
      </p>
      ${error && html`<p class="wrong" role="alert">${error.message}</p>`}
      <form method="post" action="${request.url!}">
        <label
          >${localized('Your name')}
          <input name="name" value="${value('name')}" autocomplete="name" autofocus />
        </label>
        <label
          >${localized('E-mail address')}
          <input
            name="email"
            type="email"
            value="${value('email')}"
            autocomplete="username"
            required
          />
        </label>
        <label
          >${localized('Password of the mailbox')}
          <small>${localized('The one that your mail provider has given you.')}</small>
          <input name="mailbox-password" type="password" autocomplete="off" required />
        </label>
        <label
          >${localized('A new password')}
          <small>${localized('You will sign in here with it.')}</small>
          <input
            name="password"
            type="password"
            minlength="8"
            autocomplete="new-password"
            required
          />
        </label>
        <details ${error !== undefined || value('mailbox') ? 'open' : ''}>
          <summary>${localized('Other mailbox or servers')}</summary>
          <label
            >${localized('Address of the mailbox')}
            <input name="mailbox" type="email" value="${value('mailbox')}" />
          </label>
          <label
            >${localized('Incoming Mail')}
            <input name="imap" value="${value('imap')}" placeholder="tls://imap.example.org:993" />
          </label>
          <label
            >${localized('Outgoing Mail')}
            <input name="smtp" value="${value('smtp')}" placeholder="tls://smtp.example.org:465" />
          </label>
        </details>
        ${certificateChoice(form, error)}
        <div class="actions"><button class="main">${localized('Continue')}</button></div>
      </form>`,
  });
}
