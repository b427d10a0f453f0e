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
    const query = DatabaseStore.findAll<Contact>(Contact, { id });
    const subscription = fromQuery(query).subscribe(([found]) => setContact(found ?? null));
    return () => subscription.unsubscribe();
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
