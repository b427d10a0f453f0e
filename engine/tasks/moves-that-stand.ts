import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import type { MailTask, MessageNote } from './message-notes';

/** What others did until then was mostly done before, and only not seen here yet. */
const AT_ONCE = 60_000;

/**
 * Whether a move that was decided earlier still stands for the message at a place. After a wait, as for a
 * connection, whoever has put it somewhere else meanwhile has decided later. What filters take for spam is no
 * such decision. A mail rule never takes new mail from where a person has just put it on their telephone, nor does
 * an undo take back what was decided since the act.
 */
export function movesThatStand(
  notes: readonly MessageNote[],
  { folders, places }: Engine,
  { source, isUndo = false }: Pick<MailTask, 'source' | 'isUndo'>,
): (place: Place) => boolean {
  const now = Date.now();
  const longest = isUndo || source === 'Mail Rules' ? -1 : AT_ONCE;
  const isLate = ({ time = now }: MessageNote) => now - time > longest;
  const lateById = new Map(notes.filter(isLate).map(note => [note.id, note]));
  return ({ messageId }) => {
    const note = lateById.get(messageId);
    if (!note) return true;
    const expectedIn = [...(note.expectedIn ?? []), note.folderId, note.wish.folderId];
    const isExpected = (id: string) =>
      (!isUndo && folders.get(id)?.role === 'spam') ||
      expectedIn.some(expected => expected !== undefined && folders.current(expected)?.id === id);
    // To give a label back takes nothing away, whatever others have filed.
    const known =
      isUndo && folders.areLabels ? places.of(messageId) : places.shownPlaces(messageId);
    return known.some(({ folderId }) => isExpected(folderId));
  };
}
