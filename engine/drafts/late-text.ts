import { lateTextId } from '../../app/src/flux/models/utils/late-text-id';
import { visibleText } from '../../app/src/services/search/visible-text';
import type { LocalMail } from '../local-mail';
import type { SentMessage } from '../sending/sent-mail';
import type { ClientDraft } from './client-draft';
import { draftNamed, idForDraft } from './draft-row';
import type { StoredDraft } from './stored-drafts';

export type Text = Pick<ClientDraft, 'body' | 'plaintext'>;

/**
 * Makes a draft of its own of what was written while the message left, which does not say it. Undefined when
 * there is nothing to keep.
 *
 * @param sent unknown when the server has the only copy of it
 */
export function keepLateText(
  mail: LocalMail,
  late: ClientDraft,
  sent: Text | undefined,
  savedAt: number,
): StoredDraft | undefined {
  if (wordsOf(late) === '' || (sent && isSaidBy(sent, late))) return undefined;
  return keepApart(mail, late, savedAt);
}

/**
 * Makes a draft of its own of what cannot stay under the Message-ID of something that has left. Undefined when
 * that has left too.
 */
export function keepApart(
  mail: LocalMail,
  late: ClientDraft,
  savedAt: number,
): StoredDraft | undefined {
  const { drafts, sentMail, store } = mail;
  const { body = '' } = late;
  const hMsgId = lateTextId(late.hMsgId, body);
  const known = drafts.get(hMsgId);
  // The person may have gone on in it, or sent it.
  if (known || draftNamed(store, hMsgId) || sentMail.isSent(hMsgId)) return known;
  const stored = {
    id: idForDraft(mail, hMsgId),
    savedAt,
    // Without a schedule: it must not leave by itself.
    draft: { ...late, hMsgId, body, metadata: [] },
    copies: [],
  };
  drafts.save(stored);
  return stored;
}

/** In the user's own wording. */
export function textOfSent({ store }: LocalMail, { id, draft }: SentMessage): Text | undefined {
  const body = store.body(id);
  return draft ?? (body === undefined ? undefined : { ...store.message(id), body });
}

/** The message may say more: an extension can add to it, and an older text of the draft can come late. */
export function isSaidBy(sent: Text, late: Text): boolean {
  const words = wordsOf(sent).split(' ');
  const wanted = wordsOf(late);
  let next = 0;
  return (
    wanted === '' || wanted.split(' ').every(word => (next = words.indexOf(word, next) + 1) > 0)
  );
}

/** Without what sending does to the markup. */
function wordsOf({ body = '', plaintext }: Text): string {
  const text = plaintext ? body : visibleText(body, { isDraft: true });
  return text.replaceAll('\u200b', '').replace(/\s+/g, ' ').trim();
}
