import { Contact } from '../../app/src/flux/models/contact';
import { ContactBook } from '../../app/src/flux/models/contact-book';
import { newClientDatabase } from '../client-database';
import { stranger } from './people';
import { picture } from './pictures';
import { Random } from './random';

const accountId = 'a';
/** Of a photo as telephones put it into cards, in bytes. */
const PHOTO_SIZE = 20_000;
const LINE = 74;

/**
 * Puts contacts into the database of a client that has not started yet, as if the account of
 * `CONFIG_WITH_ACCOUNT` had an address book on a server. One in ten has a photo.
 */
export function fillAddressBook(configDir: string, count: number): void {
  const random = new Random(count);
  const contacts = Array.from({ length: count }, (_, index) => {
    const { name, email: address } = stranger(random);
    const email = address.replace('@', `${index}@`);
    const vcf = card(index, name, email, index % 10 === 0 ? picture(index % 50) : undefined);
    return new Contact({
      id: `contact${index}`,
      accountId,
      name,
      email,
      source: 'carddav',
      hidden: false,
      refs: 1,
      info: { vcf, href: `https://dav.example.com/${index}.vcf` },
    });
  });
  const database = newClientDatabase(configDir);
  database.persist(new ContactBook({ id: 'book', accountId, source: 'carddav' }));
  database.persist(...contacts);
  database.close();
}

function card(index: number, name: string, email: string, photo?: Buffer): string {
  const [first, last] = name.split(' ');
  // Whatever follows the picture is not looked at.
  const data = photo && Buffer.concat([photo, Buffer.alloc(PHOTO_SIZE - photo.length, name)]);
  const lines = data?.toString('base64').match(new RegExp(`.{1,${LINE}}`, 'g')) ?? [];
  return [
    ...['BEGIN:VCARD', 'VERSION:3.0', `UID:${index}`, `N:${last};${first};;;`, `FN:${name}`],
    ...[`EMAIL;TYPE=WORK:${email}`, `TEL;TYPE=CELL:+44 20 7946 ${String(index).padStart(4, '0')}`],
    ...(lines.length > 0 ? [`PHOTO;ENCODING=b;TYPE=PNG:${lines.join('\r\n ')}`] : []),
    ...['END:VCARD', ''],
  ].join('\r\n');
}
