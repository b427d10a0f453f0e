import { localized } from '../../../intl';
import type { TypedText } from '../../../services/typing-field';
import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { DraftFactory, typedTextAsHTML } from '../draft-factory';
import { openNewDraft, saveInSight } from './first-save';
import * as OpenSessions from './open-sessions';
import { prepareNewDraft } from './prepare-new-draft';

/** For whoever opens the draft later: no composer has come for what the person has typed. */
export async function keepInDraft(headerMessageId: string, typed: TypedText): Promise<void> {
  const { text, isToBeSent } = typed;
  const session = await OpenSessions.toWriteIn(headerMessageId);
  if (!session) {
    if (text) await keepInNewDraft(typed);
    return;
  }
  if (text) session.changes.add({ body: bodyBeginningWith(text, session.draft()!) });
  if (!isToBeSent) return;
  const problems = { ...session.validateDraftRecipients(), ...session.validateDraftForSending() };
  // A draft that there is something to ask about stays one.
  if (Object.values(problems).flat().length === 0) Actions.sendDraft(headerMessageId);
}

/** The text has no draft: its own could not be made, is gone, or has been sent. */
export async function keepInNewDraft({ text }: TypedText): Promise<void> {
  try {
    const draft = await DraftFactory.createDraft();
    draft.body = bodyBeginningWith(text, draft);
    draft.pristine = false;
    prepareNewDraft(draft);
    await saveInSight(openNewDraft(draft));
    Actions.composePopoutDraft(draft.headerMessageId);
  } catch (error) {
    AppEnv.reportError(error);
    void AppEnv.showErrorDialog(localized('Could not create the draft. Please try again.'), {
      detail: text,
    });
  }
}

export function bodyBeginningWith(text: string, { plaintext, body }: Message): string {
  return `${plaintext ? text : typedTextAsHTML(text)}\n\n${body}`;
}
