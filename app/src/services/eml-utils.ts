import type { Contact } from '../flux/models/contact';
import type { Message } from '../flux/models/message';

/** Messages as files that other mail programs read. */

const LONGEST_NAME = 80;

/** What was sent as far as we know it; the server has the exact text. */
export function buildEmlFromMessage(message: Message): string {
  const { from, to, cc, replyTo, subject, date, headerMessageId, id, body } = message;
  const messageId = (headerMessageId || id)?.replace(/^</, '').replace(/>$/, '');
  const headers: readonly (readonly [name: string, value: string | undefined])[] = [
    ['From', addressList(from)],
    ['To', addressList(to)],
    ['Cc', addressList(cc)],
    ['Reply-To', addressList(replyTo)],
    ['Subject', oneLine(subject ?? '')],
    ['Date', date?.toUTCString()],
    ['Message-ID', messageId && `<${oneLine(messageId)}>`],
    ['MIME-Version', '1.0'],
    ['Content-Type', 'text/html; charset=utf-8'],
    ['Content-Transfer-Encoding', '8bit'],
  ];
  const lines = headers
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}: ${value}`);
  return [...lines, '', body ?? ''].join('\r\n');
}

/** A name that every system accepts. */
export function defaultEmlFilename(subject?: string | null): string {
  const name = (subject ?? '')
    .trim()
    .slice(0, LONGEST_NAME)
    .replace(/[/?<>\\:*|"]/g, '_')
    .replace(/[\0-\x1f\x7f]/g, '')
    .replace(/[.\s]+$/, '');
  return `${name || 'untitled'}.eml`;
}

/** Undefined for nobody. */
function addressList(contacts: readonly Contact[] | undefined): string | undefined {
  if (!contacts?.length) return undefined;
  return contacts
    .filter(({ name, email }) => name || email)
    .map(({ name, email }) => {
      const address = oneLine(email ?? '');
      return name ? `"${oneLine(name).replace(/["\\]/g, '\\$&')}" <${address}>` : address;
    })
    .join(', ');
}

/** Otherwise a name or subject could add headers of its own. */
const oneLine = (text: string) => text.replace(/[\0-\x1f\x7f\u0085\u2028\u2029]+/g, ' ');
