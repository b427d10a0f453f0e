import { DraftStore, Platform, localized } from 'quenby-exports';
import type { ForcedWarnings, Session } from './draft-props';

/** Whether the draft can be sent. Tells what is wrong, and asks about what may be. */
export async function isValidForSending(
  session: Session,
  forced: ForcedWarnings = {},
): Promise<boolean> {
  if (DraftStore.isSendingDraft(session.headerMessageId)) return false;
  const { recipientErrors, recipientWarnings } = session.validateDraftRecipients();
  const { miscErrors, miscWarnings } = session.validateDraftForSending();
  const [error] = [...recipientErrors, ...miscErrors];
  if (error) {
    void ask(localized('Cannot send message'), error, [
      localized('Edit Message'),
      localized('Cancel'),
    ]);
    return false;
  }
  if (recipientWarnings.length > 0 && !forced.forceRecipientWarnings) {
    const answer = await askWhetherSure(recipientWarnings, [
      localized('Send Anyway'),
      localized('Send & Stop Warning About These Addresses'),
      localized('Cancel'),
    ]);
    if (answer === 2) return false;
    if (answer === 1) session.addRecipientsToWarningBlacklist();
    return isValidForSending(session, { ...forced, forceRecipientWarnings: true });
  }
  if (miscWarnings.length > 0 && !forced.forceMiscWarnings) {
    const answer = await askWhetherSure(miscWarnings, [
      localized('Send Anyway'),
      localized('Cancel'),
    ]);
    if (answer === 1) return false;
    return isValidForSending(session, { ...forced, forceMiscWarnings: true });
  }
  return true;
}

function askWhetherSure(warnings: readonly string[], buttons: readonly string[]): Promise<number> {
  return ask(localized('Are you sure?'), asSentences(warnings), buttons);
}

/** Some of them end with a mark of their own. Behind a Chinese or Japanese one stands no blank. */
function asSentences(warnings: readonly string[]): string {
  return warnings
    .join('. ')
    .replace(/(?<=[。？！])\. /g, '')
    .replace(/(?<=[.?!])\. /g, ' ');
}

/** The last button is the way back. */
async function ask(message: string, detail: string, buttons: readonly string[]): Promise<number> {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'warning',
    message,
    detail,
    buttons,
    cancelId: buttons.length - 1,
  });
  return response;
}
