import { AccountStore, ContactStore, type Contact, type Message } from 'quenby-exports';

const FIELDS = ['cc', 'bcc'] as const;

/**
 * Who gets a copy once an account sends the draft. Those whom its former account adds to each message are left out:
 * a private letter has no place in the archive of a client.
 *
 * @param currentDraft is asked last, since the person may be typing
 */
export async function copiesFor(
  accountId: string,
  currentDraft: () => Message,
): Promise<Pick<Message, (typeof FIELDS)[number]>> {
  const accountIds = [currentDraft().accountId, accountId];
  const [former, automatic] = await Promise.all(accountIds.map(automaticCopies));
  const { to, cc, bcc } = currentDraft();
  const copies = { cc, bcc };
  for (const field of FIELDS) copies[field] = without(copies[field], former![field]);
  const known = [...to, ...copies.cc, ...copies.bcc];
  for (const field of FIELDS) {
    copies[field] = [...copies[field], ...without(automatic![field], known)];
  }
  return copies;
}

async function automaticCopies(accountId: string) {
  const { type, value } = AccountStore.accountForId(accountId)?.autoaddress ?? {};
  const contacts = await ContactStore.parseContactsInString(value ?? '');
  return { cc: type === 'cc' ? contacts : [], bcc: type === 'bcc' ? contacts : [] };
}

function without(contacts: readonly Contact[], others: readonly Contact[]): Contact[] {
  const addresses = others.map(({ email }) => email);
  return contacts.filter(({ email }) => !addresses.includes(email));
}
