import { wrapPlaintext } from '../../../components/composer-editor/plaintext';
import type { Message } from '../../models/message';
import type { DraftEditingSession } from '../draft-editing-session';
import { prepareNewDraft } from './prepare-new-draft';
import { answerTo } from './quoted-body';
import { whenFetched } from './when-fetched';

const LONGEST_WAIT_MS = 45_000;

/**
 * Quotes a message whose text had not been fetched when the person answered it, as soon as it is there.
 * Whoever has begun to write by then keeps what they see.
 */
export async function fillInQuoteLater(
  message: Message,
  session: () => DraftEditingSession | undefined,
): Promise<void> {
  const fetched = await whenFetched(message, LONGEST_WAIT_MS);
  const open = session();
  const draft = open?.draft();
  if (!fetched || !draft?.pristine) return;
  const filled = draft.clone();
  const isHTML = !draft.plaintext;
  const { body, files } = await answerTo(fetched, isHTML);
  filled.body = isHTML ? body : wrapPlaintext(body);
  filled.files = [...draft.files, ...files];
  prepareNewDraft(filled);
  if (!open!.draft()?.pristine) return;
  open!.changes.add({ body: filled.body, files: filled.files }, { skipSaving: true });
}
