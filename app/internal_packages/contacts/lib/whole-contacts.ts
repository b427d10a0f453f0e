import { Contact, DatabaseStore } from 'quenby-exports';
import { fromQuery } from 'quenby-observables';
import { useEffect, useState } from 'react';

/** The list goes without the cards of its contacts. This reads them, for who needs more than a name. */

const AT_ONCE = 500;

/** The contact with this id as it is in the database, now and after every change; null until it is read. */
export function useWholeContact(id: string | undefined): Contact | null {
  const [contact, setContact] = useState<Contact | null>(null);
  useEffect(() => {
    if (!id) return undefined;
    let isWanted = true;
    let changes = 0;
    const query = DatabaseStore.findAll<Contact>(Contact, { id });
    const subscription = fromQuery(query).subscribe(async ([found]) => {
      const change = (changes += 1);
      // Windows hear of a change without the card.
      const isWhole = !found || found.source === 'mail' || found.info;
      const [whole] = isWhole ? [found] : await readWholeContacts([found]);
      if (isWanted && change === changes) setContact(whole ?? null);
    });
    return () => {
      isWanted = false;
      subscription.unsubscribe();
    };
  }, [id]);
  return contact?.id === id ? contact : null;
}

/** In the same order. */
export async function readWholeContacts(contacts: readonly Contact[]): Promise<Contact[]> {
  const whole: Contact[] = [];
  for (let start = 0; start < contacts.length; start += AT_ONCE) {
    const ids = contacts.slice(start, start + AT_ONCE).map(({ id }) => id);
    const found = await DatabaseStore.findAll<Contact>(Contact, { id: ids });
    const byId = new Map(found.map(contact => [contact.id, contact]));
    whole.push(...ids.flatMap(id => byId.get(id) ?? []));
  }
  return whole;
}
