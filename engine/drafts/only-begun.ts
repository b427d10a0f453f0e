import type { Engine } from '../engine';
import { plannedSendingOf } from '../sending/announced-sending';
import type { StoredDraft } from './stored-drafts';

/**
 * Whether nobody has written in a draft yet. It goes together with its window, and other devices need not see it: then
 * nobody can have begun to use it there either.
 */
export function isOnlyBegun(engine: Engine, { id, draft, copies }: StoredDraft): boolean {
  if (!draft.pristine || copies.length > 0 || engine.places.digestOf(id)) return false;
  return !plannedSendingOf(engine, id)?.moment;
}
