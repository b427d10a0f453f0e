import { holdsWords } from '../../components/composer-editor/pasted-files';
import { Actions } from '../../flux/actions';
import { filesArrive } from '../../flux/stores/attachments/draft-files';
import type { DraftEditingSession } from '../../flux/stores/draft-editing-session';
import { openNewDraft, saveInSight } from '../../flux/stores/drafts/first-save';
import * as OpenSessions from '../../flux/stores/drafts/open-sessions';
import { prepareNewDraft } from '../../flux/stores/drafts/prepare-new-draft';
import { typedTextAsHTML } from '../../flux/stores/drafts/typed-body';
import { hub } from '../../global/hub';
import { localized } from '../../intl';
import { filesBridge } from '../../platform/files-bridge';
import { InlineStyleTransformer } from '../inline-style-transformer';
import { SanitizeTransformer } from '../sanitize-transformer';
import { plainTextOf, type TypedPart, type TypedText } from './typed-text';

/**
 * For whoever opens the draft later: no composer has come for what the person has typed. It becomes a draft of
 * its own when there is none that it could be written in: that could not be made, is gone, or has been sent.
 */
export async function keepTyped(typed: TypedText, headerMessageId: string | null): Promise<void> {
  const session = headerMessageId && (await OpenSessions.toWriteIn(headerMessageId));
  if (!session) {
    if (typed.parts.length > 0) await keepInNewDraft(typed);
    return;
  }
  await write(typed, session);
  await attachFiles(typed, session);
  if (!typed.isToBeSent) return;
  const problems = { ...session.validateDraftRecipients(), ...session.validateDraftForSending() };
  // A draft that there is something to ask about stays one.
  if (Object.values(problems).flat().length === 0) Actions.sendDraft(session.headerMessageId);
}

async function keepInNewDraft(typed: TypedText): Promise<void> {
  try {
    const draft = await hub().DraftFactory.createDraft();
    prepareNewDraft(draft);
    const session = openNewDraft(draft);
    await write(typed, session);
    await saveInSight(session);
    await attachFiles(typed, session);
    Actions.composePopoutDraft(draft.headerMessageId);
  } catch (error) {
    AppEnv.reportError(error);
    void AppEnv.showErrorDialog(localized('Could not create the draft. Please try again.'), {
      detail: plainTextOf(typed.parts),
    });
  }
}

/** Above all that the draft says already. */
async function write({ parts }: TypedText, session: DraftEditingSession): Promise<void> {
  const words = parts.filter(part => filesIn(part).length === 0);
  if (words.length === 0) return;
  const isPlain = session.draft()!.plaintext;
  const text = isPlain ? plainTextOf(words) : (await Promise.all(words.map(asHTML))).join('');
  session.changes.add({ body: `${text}\n\n${session.draft()!.body}` });
}

async function attachFiles({ parts }: TypedText, session: DraftEditingSession): Promise<void> {
  const { headerMessageId } = session;
  for (const file of parts.flatMap(filesIn)) {
    const filePath = await filesBridge.pathOf(file, file.name);
    Actions.addAttachment({ headerMessageId, filePath });
  }
  await filesArrive(headerMessageId);
}

/** As the editor sees it: a picture that comes with words only shows them. */
function filesIn(part: TypedPart): readonly File[] {
  return typeof part === 'string' || holdsWords(part.texts['text/html'] ?? '') ? [] : part.files;
}

async function asHTML(part: TypedPart): Promise<string> {
  const html = typeof part === 'string' ? undefined : part.texts['text/html'];
  if (!html) return typedTextAsHTML(plainTextOf([part]));
  return InlineStyleTransformer.run(SanitizeTransformer.runSync(html));
}
