import { wrapPlaintext } from '../../../components/composer-editor/plaintext';
import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import type { DraftEditingSession } from '../draft-editing-session';
import { MessageBodyProcessor } from '../message-body-processor';
import { withBody } from './answered-message';
import { prepareNewDraft } from './prepare-new-draft';
import { quotableBody, replyBody } from './quoted-body';

const LONGEST_WAIT_MS = 45_000;

/**
 * Quotes a message whose text had not been fetched when the person answered it, as soon as it is there.
 * Whoever has begun to write by then keeps what they see.
 */
export function fillInQuoteLater(
  message: Message,
  session: () => DraftEditingSession | undefined,
): void {
  Actions.fetchBodies([message]);
  let stop: (() => void) | undefined;
  const timer = setTimeout(() => stop?.(), LONGEST_WAIT_MS);
  // Only of messages that it knows does the processor tell.
  void MessageBodyProcessor.retrieve(message);
  stop = MessageBodyProcessor.subscribe(message, false, async () => {
    const fetched = await withBody(message.id);
    if (!fetched?.body || !stop) return;
    stop();
    stop = undefined;
    clearTimeout(timer);
    const open = session();
    const draft = open?.draft();
    if (!draft?.pristine) return;
    const filled = draft.clone();
    filled.body = await bodyFor(draft, fetched);
    prepareNewDraft(filled);
    if (open!.draft()?.pristine) open!.changes.add({ body: filled.body }, { skipSaving: true });
  });
}

async function bodyFor({ plaintext }: Message, answered: Message): Promise<string> {
  const body = replyBody(answered, await quotableBody(answered, !plaintext), !plaintext);
  return plaintext ? wrapPlaintext(body) : body;
}
