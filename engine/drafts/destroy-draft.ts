import type { LocalMail } from '../local-mail';
import type { MailChange } from '../mail/mail-change';
import type { RemovedDraft } from './stored-drafts';

/** The draft is gone at once; what the server has of it goes later, and until then nobody looks at it. */
export function destroyDraft(
  change: MailChange,
  { drafts, metadata }: LocalMail,
  id: string,
  removed: RemovedDraft,
): void {
  drafts.remove(removed);
  metadata.forget({ class: 'Message', owner: id });
  const message = change.message(id);
  if (message) change.removeMessage(message);
}
