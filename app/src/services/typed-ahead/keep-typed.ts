import { Actions } from '../../flux/actions';
import { openNewDraft, saveInSight } from '../../flux/stores/drafts/first-save';
import * as OpenSessions from '../../flux/stores/drafts/open-sessions';
import { prepareNewDraft } from '../../flux/stores/drafts/prepare-new-draft';
import { bodyBeginningWith } from '../../flux/stores/drafts/typed-body';
import { hub } from '../../global/hub';
import { localized } from '../../intl';
import { plainTextOf, type TypedText } from './typed-text';

/**
 * For whoever opens the draft later: no composer has come for what the person has typed. It becomes a draft of
 * its own when there is none that it could be written in: that could not be made, is gone, or has been sent.
 */
export async function keepTyped(typed: TypedText, headerMessageId: string | null): Promise<void> {
  const text = plainTextOf(typed);
  const session = headerMessageId && (await OpenSessions.toWriteIn(headerMessageId));
  if (!session) {
    if (text) await keepInNewDraft(text);
    return;
  }
  if (text) session.changes.add({ body: bodyBeginningWith(text, session.draft()!) });
  if (!typed.isToBeSent) return;
  const problems = { ...session.validateDraftRecipients(), ...session.validateDraftForSending() };
  // A draft that there is something to ask about stays one.
  if (Object.values(problems).flat().length === 0) Actions.sendDraft(session.headerMessageId);
}

async function keepInNewDraft(text: string): Promise<void> {
  try {
    const draft = await hub().DraftFactory.createDraft();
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
