import { readForm } from '../http/body';
import type { Exchange } from '../http/exchange';
import { prepareEndOfRules } from '../filters/end-rules';
import { localized } from '../language/localized';
import { textOfError } from '../mail/engine-errors';
import type { Mailbox } from '../mailboxes/mailboxes';
import { certificateRefusal, prepareNewPassword } from '../mailboxes/register-mailbox';
import { NotAccepted } from '../not-accepted';
import type { Person } from '../people/people';
import { areEqual } from '../secrets';
import { certificateChoice, trustedIn } from './certificate-choice';
import { tryPassword } from './limited-tries';
import { html } from './markup';
import { answerPage, redirect } from './page';
import { isOwnForm, type SignedIn } from './portal-visits';
import { portalLinks } from './portal-links';
import { personOrSignIn } from './sign-in-page';
import { Turns } from './turns';

/** GET /portal/mailbox?id=: how one mailbox fares, and who may use it. */
export async function showMailbox(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const mailbox = mailboxOf(exchange, visitor);
  if (!mailbox) return;
  const { service } = exchange;
  const error = service.engines.of(mailbox.id).obstacles.isCertificateRefused
    ? await certificateRefusal(service, mailbox)
    : undefined;
  answerWithMailbox(exchange, visitor, mailbox, { error });
}

/** POST /portal/mailbox?id= */
export async function changeMailbox(exchange: Exchange): Promise<void> {
  const visitor = personOrSignIn(exchange);
  if (!visitor) return;
  const mailbox = mailboxOf(exchange, visitor);
  if (!mailbox) return;
  const { service, request, response } = exchange;
  const form = await readForm(request);
  if (!isOwnForm(visitor, form)) return redirect(response, request.url!);
  try {
    switch (form.get('change')) {
      case 'password':
        await changePassword(exchange, visitor, mailbox, form);
        break;
      case 'people':
        await changePeople(exchange, visitor, mailbox, form);
        break;
      case 'take-out':
        service.mailboxes.takeOut(visitor.personId, mailbox.id);
        service.gateway.endRevoked();
        return redirect(response, '/portal/mail');
    }
    redirect(response, request.url!);
  } catch (error) {
    if (!(error instanceof NotAccepted)) throw error;
    answerWithMailbox(exchange, visitor, mailbox, { form, error, status: 400 });
  }
}

/** One in the person's mail. Otherwise the list of all is the answer. */
function mailboxOf({ service, query, response }: Exchange, { personId }: SignedIn) {
  const mailbox = service.mailboxes.ofPerson(personId, query.get('id') ?? '');
  if (!mailbox) redirect(response, '/portal/mail');
  return mailbox;
}

/** Each takes an engine of its own, and the provider may shut out the mailbox after some. */
const tests = new Turns(2);

async function changePassword(
  exchange: Exchange,
  { personId }: SignedIn,
  mailbox: Mailbox,
  form: URLSearchParams,
): Promise<void> {
  const { service } = exchange;
  const password = form.get('new-password') ?? '';
  // Whoever finds it here could use it below, and shut out the others.
  const tested = await tests.take(mailbox.id, () =>
    tryPassword(exchange, `mailbox ${mailbox.id}`, () =>
      prepareNewPassword(service, mailbox, password, trustedIn(form)),
    ),
  );
  service.database.write(() => {
    // The right to it may have gone while the mail server was asked.
    if (service.mailboxes.ofPerson(personId, mailbox.id)) tested?.save();
  });
  service.engines.of(mailbox.id).useNewSettings();
}

/** Only for those who know the mailbox's own password: others use it as guests. */
async function changePeople(
  exchange: Exchange,
  { personId }: SignedIn,
  mailbox: Mailbox,
  form: URLSearchParams,
): Promise<void> {
  const { id, emailAddress } = mailbox;
  const { people, mailboxes, gateway } = exchange.service;
  const isOwner = await tryPassword(exchange, `mailbox ${id}`, async () => {
    const password = String(mailboxes.settingsOf(id)['imap_password']);
    return areEqual(password, form.get('mailbox-password') ?? '') || undefined;
  });
  if (!isOwner) throw new NotAccepted(localized('That is not the password of %@.', emailAddress));
  const address = form.get('person')?.trim();
  const added = address ? people.named(address) : undefined;
  if (address && !added) throw new NotAccepted(localized('Nobody here is called “%@”.', address));

  const staying = form.getAll('may-use');
  const endsOfRules: ReturnType<typeof prepareEndOfRules>[] = [];
  // Somebody else may have let in people who are not on this page yet: they stay.
  for (const shown of form.getAll('shown')) {
    const person = staying.includes(shown) ? undefined : people.named(shown);
    if (!person || person.id === personId) continue;
    endsOfRules.push(prepareEndOfRules(exchange.service, mailbox));
    mailboxes.withdraw(person.id, id);
  }
  if (added) mailboxes.offer(added.id, id);
  gateway.endRevoked();
  const notice = await endsOfRules[0]?.();
  if (notice) throw new NotAccepted(notice);
}

/** Only `new-password` keeps Firefox from filling in the address and password with which people sign in. */
function answerWithMailbox(
  { service, request, response }: Exchange,
  visitor: SignedIn,
  { id, emailAddress }: Mailbox,
  {
    form = new URLSearchParams(),
    error,
    status = 200,
  }: { readonly form?: URLSearchParams; readonly error: NotAccepted | undefined; status?: number },
): void {
  const { error: lastError } = service.engines.of(id);
  const others = service.mailboxes
    .peopleOf(id)
    .filter(personId => personId !== visitor.personId)
    .flatMap(personId => service.people.get(personId) ?? []);
  const address = request.url!;
  answerPage(response, {
    title: emailAddress,
    status,
    content: html`${lastError !== undefined && html`<p class="wrong">${textOfError(lastError)}</p>`}
      ${error && html`<p class="wrong" role="alert">${error.message}</p>`}
      <h2>${localized('Password')}</h2>
      <form method="post" action="${address}">
        <input type="hidden" name="token" value="${visitor.formToken}" />
        <label
          >${localized('New password of the mailbox')}
          <small>${localized('When your mail provider has given you another one.')}</small>
          <input name="new-password" type="password" autocomplete="new-password" required />
        </label>
        ${certificateChoice(form, error)}
        <div class="actions">
          <button name="change" value="password">${localized('Save password')}</button>
        </div>
      </form>
      <h2>${localized('Who may use it')}</h2>
      <form method="post" action="${address}">
        <input type="hidden" name="token" value="${visitor.formToken}" />
        <p>${localized('You')}</p>
        ${others.map(personChoice)}
        <label
          >${localized('Somebody else')}
          <small>${localized('The address with which they sign in here.')}</small>
          <input name="person" type="email" autocomplete="off" />
        </label>
        <label
          >${localized('Password of the mailbox')}
          <input name="mailbox-password" type="password" autocomplete="new-password" required />
        </label>
        <p class="quiet">
          ${localized(
            'When somebody can no longer use it, all rules on its mail server end. Those of the others run again in a moment, or when they open Quenby.',
          )}
        </p>
        <div class="actions">
          <button name="change" value="people">${localized('Save people')}</button>
        </div>
      </form>
      <h2>${localized('Your mail')}</h2>
      <form method="post" action="${address}">
        <input type="hidden" name="token" value="${visitor.formToken}" />
        <p class="quiet">${localized('You can add the mailbox again at any time.')}</p>
        <div class="actions">
          <button name="change" value="take-out">${localized('Take it out of my mail')}</button>
        </div>
      </form>
      ${portalLinks(visitor)}`,
  });
}

function personChoice({ emailAddress }: Person) {
  return html`<input type="hidden" name="shown" value="${emailAddress}" />
    <label class="choice">
      <input type="checkbox" name="may-use" value="${emailAddress}" checked />
      ${emailAddress}
    </label>`;
}
