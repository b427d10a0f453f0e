import type { Message } from 'quenby-exports';

/** What programs in other languages put before the subject, and the most common one in English. */
const FORWARD = /^(?:fw|wg|tr|rv|enc|vb|tov|转发|轉寄|転送)\s*[:：]/i;

/** Whether the message is there for the sake of another one, which its text quotes. */
export function bringsOtherMail(message: Pick<Message, 'subject' | 'isForwarded'>): boolean {
  return message.isForwarded() || FORWARD.test(message.subject);
}
