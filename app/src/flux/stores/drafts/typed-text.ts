import type { TypedText } from '../../../services/typing-field';
import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { typedTextAsHTML } from '../draft-factory';
import * as OpenSessions from './open-sessions';

/** For whoever opens the draft later: no composer has come for what the person has typed. */
export async function keepInDraft(
  headerMessageId: string,
  { text, isToBeSent }: TypedText,
): Promise<void> {
  const session = await OpenSessions.prepared(headerMessageId);
  const draft = session.draft();
  // Deleted meanwhile, with all that belongs to it.
  if (!draft) return;
  if (text) session.changes.add({ body: bodyBeginningWith(text, draft) });
  if (!isToBeSent) return;
  const problems = { ...session.validateDraftRecipients(), ...session.validateDraftForSending() };
  // A draft that there is something to ask about stays one.
  if (Object.values(problems).flat().length === 0) Actions.sendDraft(headerMessageId);
}

export function bodyBeginningWith(text: string, { plaintext, body }: Message): string {
  return `${plaintext ? text : typedTextAsHTML(text)}\n\n${body}`;
}
