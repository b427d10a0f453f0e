import { hub } from '../../global/hub';
import type { Contact } from './contact';
import type { Message } from './message';
import { toEquivalentEmailForm } from './utils/email-addresses';

/** Whom the answer to a message goes to. */
export interface ReplyRecipients {
  readonly to: Contact[];
  readonly cc: Contact[];
}

export function replyRecipients(message: Message): ReplyRecipients {
  return { to: withoutRepeatedMailboxes(addressees(message)), cc: [] };
}

export function replyAllRecipients(message: Message): ReplyRecipients {
  const to = withoutRepeatedMailboxes(addressees(message));
  // Not the sender: mailing lists put their own address there, and the answer is for the list, too.
  const answered = new Set(to.map(mailboxOf));
  const ours = aliasesOfColleagues(message);
  const others = (contacts: readonly Contact[]) =>
    contacts.filter(
      contact =>
        !contact.isMe(message.accountId) &&
        !answered.has(mailboxOf(contact)) &&
        !ours.has(mailboxOf(contact)),
    );
  const answersOwnMessage = !hasReplyAddress(message) && message.isFromMe();
  return {
    to,
    // To an answer to oneself the former recipients are the addressees already.
    cc: withoutRepeatedMailboxes(
      others(answersOwnMessage ? message.cc : [...message.to, ...message.cc]),
    ),
  };
}

/**
 * In a mailbox that several people answer, each may write from an alias that the others don't know. Answers to it come
 * here, too: those name no other address of the mailbox, and the conversation has a letter that has left from there.
 */
function aliasesOfColleagues({ accountId, threadId, to, cc, bcc }: Message): ReadonlySet<string> {
  const recipients = [...to, ...cc, ...bcc];
  if (recipients.some(contact => contact.isMe(accountId))) return new Set();
  const sent = hub()
    .MessageStore.items()
    .filter(each => each.threadId === threadId && each.folder?.role === 'sent');
  return new Set(sent.flatMap(({ from }) => from.map(mailboxOf)));
}

function addressees(message: Message): Contact[] {
  if (hasReplyAddress(message)) return message.replyTo;
  return message.isFromMe() ? message.to : message.from;
}

/** Some programs name the reader as the one to answer: that address is of no use. */
function hasReplyAddress(message: Message): boolean {
  const [address] = message.replyTo;
  if (!address || address.isMe(message.accountId)) return false;
  // Who wants the answers in another of their mailboxes does not write to that themselves.
  return !message.isFromMe() || hub().AccountStore.accountForEmail(address.email) === null;
}

function withoutRepeatedMailboxes(contacts: readonly Contact[]): Contact[] {
  const byMailbox = new Map<string, Contact>();
  for (const contact of contacts) {
    const mailbox = mailboxOf(contact);
    if (!byMailbox.has(mailbox)) byMailbox.set(mailbox, contact);
  }
  return [...byMailbox.values()];
}

function mailboxOf({ email }: Contact): string {
  const mailbox = toEquivalentEmailForm(email);
  // "+4915112345@sms.example" has no such form. All of them would pass for one recipient.
  return mailbox === '@' ? (email ?? '').trim().toLowerCase() : mailbox;
}
