import { CreateRuleDialog } from 'quenby-component-kit';
import {
  AccountStore,
  Actions,
  DatabaseStore,
  Message,
  type Contact,
  type Thread,
} from 'quenby-exports';

/** Further back, nobody looks for somebody else's message. */
const MOST_MESSAGES = 10;

/** @param participant stands in for a sender that no message names */
export async function openCreateRuleDialog(thread: Thread, participant: Contact): Promise<void> {
  const { id: threadId, accountId } = thread;
  const newest = await DatabaseStore.findAll<Message>(Message, { threadId })
    .order(Message.attributes.date.descending())
    .limit(MOST_MESSAGES);
  const example = newest.find(message => !message.draft && !message.isFromMe()) ?? newest[0];
  const sender = example?.from[0] ?? participant;
  const recipient = example && [...example.to, ...example.cc].find(contact => !contact.isMe());
  const account = AccountStore.accountForId(accountId);
  const component = (
    <CreateRuleDialog
      accountId={accountId}
      fromEmail={sender.email ?? ''}
      subject={example?.subject ?? thread.subject ?? ''}
      recipientEmail={recipient?.email ?? account?.emailAddress ?? ''}
    />
  );
  Actions.openModal({ component, width: 520, height: 560 });
}
