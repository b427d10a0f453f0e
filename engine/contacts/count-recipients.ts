import type { MailChange } from '../mail/mail-change';
import { mark, markOnce } from '../mail/marks';
import type { LocalMail } from '../local-mail';
import type { ContactJSON, ContactRowJSON, MessageJSON } from '../model-json';

/** Calendars that take the answers to their invitations by mail. Each invitation may have an address of its own. */
const CALENDAR = /@(?:imip\.me\.com|(?:[\w-]+\.)?calendar\.google\.com)$/;

/**
 * Counts the people whom the user has written to: they are offered when an address is typed, the most
 * frequent first. Each message counts once.
 */
export function countRecipients(change: MailChange, mail: LocalMail, message: MessageJSON): void {
  if (!markOnce(change, message.id, mark.counted)) return;
  const recipients = new Map<string, ContactJSON>();
  for (const person of [...message.to, ...message.cc, ...message.bcc]) {
    const address = person.email.toLowerCase();
    const isKnown = recipients.has(address) && !hasName(person);
    if (address && !isKnown && !CALENDAR.test(address)) recipients.set(address, person);
  }
  for (const own of mail.account.ownAddresses) recipients.delete(own);
  for (const person of recipients.values()) countPerson(change, mail, person);
}

function countPerson(
  change: MailChange,
  { account, ids, state }: LocalMail,
  { name, email }: ContactJSON,
): void {
  const id = ids.contact(email);
  const known = change.object<ContactRowJSON>('Contact', id);
  const contact: ContactRowJSON = known ?? {
    id,
    aid: account.id,
    name,
    email,
    h: state.get('SELECT 1 FROM HiddenContact WHERE id = ?', id) !== undefined,
    s: 'mail',
    gis: [],
    refs: 0,
    info: null,
    __cls: 'Contact',
  };
  // A name replaces an address, never the other way.
  const isNamed = known && !hasName(known) && hasName({ name, email });
  const row = { ...contact, refs: contact.refs + 1, ...(isNamed && { name }) };
  change.save('Contact', row);
  // To find a row there means to look through all of them.
  if (isNamed) change.database.run('DELETE FROM ContactSearch WHERE content_id = ?', id);
  if (!known || isNamed) addSearchRow(change, row);
}

function hasName({ name, email }: Pick<ContactJSON, 'name' | 'email'>): boolean {
  return name !== '' && name.toLowerCase() !== email.toLowerCase();
}

function addSearchRow(change: MailChange, { id, name, email }: ContactRowJSON): void {
  change.database.run(
    'INSERT INTO ContactSearch (content_id, content) VALUES (?, ?)',
    id,
    [name, email].filter(text => text !== '').join(' '),
  );
}
