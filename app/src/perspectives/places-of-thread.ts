import type { Category } from '../flux/models/category';
import type { Thread } from '../flux/models/thread';
import { areOnlyHidden } from '../flux/stores/shown-messages';

/**
 * The folders and labels in whose lists people look for a conversation: spam and trash only if all of it lies
 * there. What was thrown away keeps its labels, and an answer that is being written lies among the drafts.
 */
export function placesOf({ folders = [], labels = [] }: Thread): readonly Category[] {
  const places = folders.filter(({ role }) => role !== 'drafts');
  if (areOnlyHidden(places)) return places;
  return [...places, ...labels].filter(place => !areOnlyHidden([place]));
}
