import * as TypedAhead from '../../../services/typed-ahead/typed-ahead';
import { MessageStore } from '../message-store';
import { isOfColleague } from './colleagues-drafts';

/** Where many drafts are open, a composer takes long to be drawn. */
const LONGEST_WAIT_MS = 3000;
const BETWEEN_LOOKS_MS = 20;

/**
 * Tells why a message is a draft again. In its conversation the person goes on in the text then: the next letters
 * would be shortcuts, and one of them has a private answer go to everybody.
 */
export async function tellOfReturn(
  headerMessageId: string,
  message: string,
  detail?: string,
): Promise<void> {
  if (isInOpenConversation(headerMessageId)) await giveKeyboard(headerMessageId);
  // Whoever has answered the box is where they were before it.
  await AppEnv.showErrorDialog(message, { detail });
}

/** With its composer. */
export function isInOpenConversation(headerMessageId: string): boolean {
  const messages = MessageStore.items();
  return messages.some(
    message =>
      message.draft &&
      message.headerMessageId === headerMessageId &&
      !isOfColleague(message, messages),
  );
}

/** Resolves when the draft's composer has it. */
async function giveKeyboard(headerMessageId: string): Promise<void> {
  TypedAhead.beginUnlessWriting()?.giveTo(headerMessageId, 'this window');
  const end = performance.now() + LONGEST_WAIT_MS;
  while (TypedAhead.placeOf(headerMessageId) && performance.now() < end) {
    await new Promise(resolve => setTimeout(resolve, BETWEEN_LOOKS_MS));
  }
}
