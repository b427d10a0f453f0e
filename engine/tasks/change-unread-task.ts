import { shownTogether } from '../folders/shown-apart';
import { isSentBy } from '../message';
import type { MessageJSON } from '../model-json';
import { changeFlag } from './change-flag';

/** Marks conversations or messages as read or unread. */
export const changeUnreadTask = changeFlag({
  name: 'unread',
  flag: '\\Seen',
  whenFlagged: false,
  meantIn: (messages, unread, { account }) =>
    unread ? newestReceived(shownTogether(messages), account.ownAddresses) : messages,
});

/** A whole conversation marked unread would lose the place where the person had stopped reading. */
function newestReceived(
  messages: readonly MessageJSON[],
  ownAddresses: readonly string[],
): MessageJSON[] {
  const mail = messages.filter(message => !message.draft);
  const newest =
    mail.findLast(message => !isSentBy(ownAddresses, message)) ?? mail[mail.length - 1];
  return newest ? [newest] : [];
}
