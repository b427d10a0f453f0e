import type { Contact } from '../models/contact';
import type { Message } from '../models/message';
import {
  emailHasCommonDomain,
  emailsHaveSameDomain,
  toEquivalentEmailForm,
} from '../models/utils/email-addresses';

type Field = 'from' | 'to' | 'cc';

/** Whom the person is writing to matters most, then who wrote. */
const DRAFT_WEIGHTS: readonly [Field, number][] = [
  ['to', 10_000],
  ['cc', 1000],
];
const WEIGHTS: readonly [Field, number][] = [
  ['from', 100],
  ['to', 10],
  ['cc', 1],
];
/** Colleagues are known already: mail from outside is what one looks people up for. */
const SAME_COMPANY_PENALTY = 0.9;

/**
 * Everybody in a conversation, the most interesting first. What the latest message says of somebody
 * counts.
 *
 * @param messages oldest first
 */
export function participantsByRelevance(
  messages: readonly Message[],
  ownAddress: string | undefined,
): Contact[] {
  const scored = new Map<string, { readonly contact: Contact; readonly score: number }>();
  for (let position = messages.length; position > 0; position--) {
    const message = messages[position - 1]!;
    for (const [field, weight] of message.draft ? DRAFT_WEIGHTS : WEIGHTS) {
      message[field].forEach((contact, index, { length }) => {
        const mailbox = toEquivalentEmailForm(contact.email);
        if (!contact.email?.trim() || scored.has(mailbox)) return;
        const score = position * weight + (length - index);
        scored.set(mailbox, { contact, score: score * (1 - penalty(contact.email, ownAddress)) });
      });
    }
  }
  return [...scored.values()]
    .reverse()
    .sort((one, other) => other.score - one.score)
    .map(({ contact }) => contact);
}

/** The share of the score that is taken away; more than all of it for the person themself. */
function penalty(address: string, ownAddress = ''): number {
  const isSelf = address.trim().toLowerCase() === ownAddress.trim().toLowerCase();
  const isColleague =
    !emailHasCommonDomain(ownAddress) && emailsHaveSameDomain(address, ownAddress);
  return (isSelf ? 1 : 0) + (isColleague ? SAME_COMPANY_PENALTY : 0);
}
