import type { MailReader } from '../mail/mail-reader';

/** The Message-ID under which a conversation's metadata are kept; undefined when it has no mail. */
export function ownerOfThread(mail: MailReader, threadId: string): string | undefined {
  return mail
    .messagesOfThread(threadId)
    .map(({ hMsgId }) => hMsgId)
    .find(hMsgId => mail.threadKnowing(hMsgId) === threadId);
}
