import { AccountStore, Contact } from 'quenby-exports';

/** What the form for a new contact begins with. */
export function emptyContactForAccountId(accountId: string): Contact {
  const isGoogle = AccountStore.accountForId(accountId)?.provider === 'gmail';
  const vcf = `BEGIN:VCARD\r\nVERSION:3.0\r\nUID:${crypto.randomUUID()}\r\nEND:VCARD\r\n`;
  return new Contact({
    accountId,
    name: '',
    email: '',
    contactGroups: [],
    source: isGoogle ? 'gpeople' : 'carddav',
    info: isGoogle ? { names: [], resourceName: '', etag: '', addresses: [] } : { vcf, href: '' },
  });
}
