import { Utils, type Contact, type Message, type Thread } from 'quenby-exports';

interface PersonToken {
  readonly contact: Contact;
  /** Somebody has written what the person has not read yet. */
  readonly unread: boolean;
}

/** A person, or at the end how many more there are. */
export type ParticipantToken = PersonToken | { readonly more: number };

type ThreadWithMessages = Pick<Thread, 'participants'> & {
  readonly __messages?: readonly Message[];
};

const MOST_NAMES = 2;

/** The people that a row names. The user is only named when there is nobody else. */
export function getTokens(thread: ThreadWithMessages): ParticipantToken[] {
  const participants = thread.participants ?? [];
  let people = thread.__messages
    ? getTokensFromMessages(thread.__messages)
    : getTokensFromParticipants(participants);
  if (people.length === 0) {
    people = participants.slice(0, 1).map(contact => ({ contact, unread: false }));
  }
  if (people.length > 1) {
    const others = people.filter(({ contact }) => !contact.isMe());
    if (others.length > 0) people = others;
  }
  const more = people.length - MOST_NAMES;
  return more > 0 ? [...people.slice(0, MOST_NAMES), { more }] : people;
}

/** Who has written, or who was written to when all messages are the user's own. */
function getTokensFromMessages(messages: readonly Message[]): PersonToken[] {
  const field = messages.every(message => message.isFromMe()) ? 'to' : 'from';
  const people: PersonToken[] = [];
  for (const message of messages) {
    if (message.draft) continue;
    for (const contact of message[field]) {
      const index = people.findIndex(person => isSamePerson(person.contact, contact));
      const known = people[index];
      if (!known) people.push({ contact, unread: message.unread });
      else if (!known.unread) people[index] = { ...known, unread: message.unread };
    }
  }
  return people;
}

function getTokensFromParticipants(participants: readonly Contact[]): PersonToken[] {
  return participants
    .filter(contact => !contact.isMe())
    .map(contact => ({ contact, unread: false }));
}

function isSamePerson(one: Contact, other: Contact): boolean {
  return one.name === other.name && Utils.emailIsEquivalent(one.email, other.email);
}
