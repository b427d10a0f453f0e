import type { MailChange } from './mail-change';
import type { Place, Places } from './places';

/** What lies there is the row's message; `digest` tells it apart from others with its Message-ID. */
export function linkCopy(change: MailChange, places: Places, place: Place, digest: string): void {
  change.database.run('UPDATE EngineMessage SET digest = ? WHERE id = ?', digest, place.messageId);
  places.put(change, place);
}
