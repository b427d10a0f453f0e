import type { Engine } from '../engine';
import type { TaskJSON } from '../model-json';
import { Deliveries } from '../sending/deliveries';
import { StoredTasks } from './stored-tasks';

/**
 * Whether others still have to hear what the person has changed in the calendar. Where a change was refused, or taken
 * back before its letter could leave, they know nothing of it, and need not hear of its undo either.
 *
 * @param letter named after the change: "…-letter", "…-letter1", "…-answer"
 */
export function isStillNews(engine: Engine, { id, undoneTaskId }: TaskJSON): boolean {
  const { sentMail, state } = engine;
  // A line that breaks may leave it open who has heard. They had better hear twice than come at the wrong hour.
  const mayBeKnown = (letters: string) => Deliveries.mayHaveReachedAnybodyBy(state, letters);
  if (!undoneTaskId) {
    return mayBeKnown(id) || !isTakenBack(engine, id.replace(/-(letter\d*|answer)$/, ''));
  }
  const letters = `${undoneTaskId as string}-`;
  return (
    sentMail.hasReachedAnybodyBy(letters) ||
    mayBeKnown(letters) ||
    new StoredTasks(state).areToCome(letters)
  );
}

/** Also by an undo that still waits for the calendar's server. */
export function isTakenBack({ account, store }: Engine, changeId: string): boolean {
  const undo = store.database.get(
    `SELECT 1 FROM Task WHERE accountId = ? AND data ->> '$.undoneTaskId' = ?
      AND data ->> '$.status' IN ('remote', 'complete') AND data ->> '$.error' IS NULL
      AND data ->> '$.__cls' NOT IN ('SendEventInviteTask', 'EventRSVPTask')`,
    account.id,
    changeId,
  );
  return undo !== undefined;
}
