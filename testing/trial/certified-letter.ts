/*
 * Builds a letter around another one. The inner letter is composed to a complete message first and
 * becomes an attachment, next to an XML file that repeats its sender and subject. The outer one
 * comes from the provider's address but sends replies to the inner sender.
 */
import { sender } from '../mailbox/bulk-mail';
import { compose, type Letter } from '../mailbox/mime';
import type { Person } from '../mailbox/people';
import { signed } from '../mailbox/signed';

/** As providers of certified mail deliver it in Italy: the letter itself is in an attachment. */
export function certifiedLetter(to: Person, now: Date): Letter {
  // Both letters bear this date.
  const date = new Date(now.getTime() - 16 * 3_600_000);
  const anna = sender({ name: 'Anna Bruni', email: 'anna@bruni.example' });
  const subject = 'Contratto';
  const letter = {
    ...{ from: anna, to: [to], subject, date, messageId: 'contract@bruni.example' },
    text: 'Buongiorno, ecco il contratto firmato. Saluti, Anna Bruni',
  };
  // Address and subject are put in as they are, so they must have no characters that XML reserves.
  const data =
    '<?xml version="1.0" encoding="UTF-8"?>\n<postacert tipo="posta-certificata" errore="nessuno">' +
    `<intestazione><mittente>${anna.email}</mittente><oggetto>${subject}</oggetto></intestazione></postacert>\n`;
  // Only this outer letter gets a seal; the inner one is composed without.
  return {
    from: sender({
      name: `Per conto di: ${anna.email}`,
      email: 'posta-certificata@certified.example',
    }),
    ...{ to: [to], subject: `POSTA CERTIFICATA: ${subject}`, date },
    messageId: 'certified-1@certified.example',
    headers: { 'Reply-To': anna.email, 'X-Trasporto': 'posta-certificata' },
    text: `Il messaggio "${subject}" è stato inviato da "${anna.email}". Il messaggio originale è incluso in allegato.`,
    files: [
      { name: 'postacert.eml', type: 'message/rfc822', content: compose(letter) },
      { name: 'daticert.xml', type: 'application/xml', content: Buffer.from(data) },
    ],
    seal: signed,
  };
}
