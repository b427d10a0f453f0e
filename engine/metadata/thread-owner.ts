import type { MailReader } from '../mail/mail-reader';

/**
 * The Message-ID under which a package's value on a conversation is kept; undefined when it has no mail. Other
 * devices may have chosen it.
 */
export function ownerOfThread(
  mail: MailReader,
  threadId: string,
  pluginId: string,
): string | undefined {
  const kept = mail.metadataOfThread(threadId).find(item => item.pluginId === pluginId);
  if (kept?.owner) return kept.owner;
  return mail
    .messagesOfThread(threadId)
    .map(({ hMsgId }) => hMsgId)
    .find(hMsgId => mail.threadKnowing(hMsgId) === threadId);
}
