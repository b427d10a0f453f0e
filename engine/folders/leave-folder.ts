import { removeCachedFiles } from '../bodies/cached-files';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { Place } from '../mail/places';

/**
 * For what lay in a folder that is gone. Its messages may have moved on: they wait to be found again. Where the
 * folder is only left out, since it repeats others, each of them had a row in both.
 */
export function leaveFolder(change: MailChange, engine: Engine, place: Place): void {
  const { configDir, drafts, folders, places } = engine;
  const message = change.message(place.messageId);
  const isDouble = folders.onlyRepeats(place.folderId) && places.of(place.messageId).length === 1;
  const twin = isDouble ? places.twinOf(change, place.messageId) : undefined;
  if (!message || !twin) return places.take(change, place);
  change.database.run('DELETE FROM EnginePlace WHERE messageId = ?', message.id);
  // What is still to be brought to the server is known by its row.
  const isWritten = drafts.get(message.hMsgId)?.id === message.id;
  const [going, staying] = isWritten ? [twin, message] : [message, twin];
  places.join(change, going, staying.id);
  if (!going.draft) void removeCachedFiles(configDir, going.files);
}
