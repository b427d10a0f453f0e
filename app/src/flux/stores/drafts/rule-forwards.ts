import type { Contact } from '../../models/contact';
import { Message } from '../../models/message';
import { isScheduled, isTakenBack, scheduleOf } from '../../models/send-schedule';
import { DatabaseStore } from '../database-store';

/** By this the sync engine knows what a mail rule sends, and not the person. */
const MAIL_RULES = 'mail-rules';

export function markAsForwardOfRule(draft: Message): void {
  draft.directlyAttachMetadata(MAIL_RULES, { forwards: true });
}

/** The draft of the same forward, when the program ended before that had left. */
export async function forwardBegunBefore(
  message: Message,
  to: readonly Contact[],
): Promise<Message | undefined> {
  const { accountId, headerMessageId } = message;
  const drafts = await DatabaseStore.findAll<Message>(Message, { accountId, draft: true });
  const addresses = (contacts: readonly Contact[]) => contacts.map(({ email }) => email).join();
  return drafts.find(
    draft =>
      draft.forwardedHeaderMessageId === headerMessageId &&
      draft.metadataForPluginId(MAIL_RULES) &&
      addresses(draft.to) === addresses(to),
  );
}

/** Whether nobody is seeing to it: it neither leaves by itself, nor has the person taken it back. */
export function isForgotten(draft: Message): boolean {
  const schedule = scheduleOf(draft);
  return !isScheduled(schedule) && !isTakenBack(schedule);
}
