import type { Account } from '../../models/account';
import type { Contact } from '../../models/contact';
import type { Message } from '../../models/message';

/** Who answers: whom the message was written to, when that is one of the account's aliases. */
export function senderOfReply(account: Account, { from, to, cc }: Message): Contact {
  const usual = account.defaultMe();
  const aliases = account.aliases.map(text => account.meUsingAlias(text));
  // Who writes on after a letter of their own stays who they were in it.
  const former = [account.me(), ...aliases].filter(own => from[0] && isSameAddress(own, from[0]));
  if (former.length > 0) return former.find(({ name }) => name === from[0]!.name) ?? former[0]!;
  let best = usual;
  for (const alias of aliases) {
    for (const recipient of [...to, ...cc]) {
      const isAddressMeant = isSameAddress(recipient, alias) && !isSameAddress(alias, usual);
      const isNameMeant = recipient.name === alias.name && alias.name !== usual.name;
      if (isAddressMeant && isNameMeant) return alias;
      if (isAddressMeant || isNameMeant) best = alias;
    }
  }
  return best;
}

/** Senders write "Sales@Example.org" as they like. */
const isSameAddress = (one: Contact, other: Contact) =>
  (one.email ?? '').toLowerCase() === (other.email ?? '').toLowerCase();
