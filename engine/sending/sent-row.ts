import { countRecipients } from '../contacts/count-recipients';
import { keepWrittenRow, threadOfWritten, writtenFolder, writtenRow } from '../drafts/draft-row';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { SentMessage } from './sent-mail';

/** The draft becomes the sent message: the same row, in its conversation and among sent mail. */
export function showSent(change: MailChange, engine: Engine, sent: SentMessage): void {
  const { id, date, draft } = sent;
  const before = change.message(id);
  // Without a draft the server has the copy, and the row comes from there.
  if (!draft || (before && !before.draft)) return;
  const threadId = threadOfWritten(change, engine, { ...draft, date }, draft.subject);
  const { invitation: _text, ...written } = draft;
  const { pristine: _, ...row } = writtenRow(change, engine, { id, threadId }, written);
  const folder = writtenFolder(engine, 'sent');
  // What lies in the drafts folder is about to be removed.
  change.database.run('DELETE FROM EnginePlace WHERE messageId = ?', id);
  keepWrittenRow(change, id);
  change.database.run("UPDATE EngineMessage SET digest = '' WHERE id = ?", id);
  const files = row.files.map(file => ({ ...file, messageId: id }));
  const message = { ...row, files, date, draft: false, folder };
  change.saveMessage(message);
  change.storeBody(id, draft.body);
  countRecipients(change, engine, message);
}
