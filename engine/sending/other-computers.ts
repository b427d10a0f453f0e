import { draftNamed } from '../drafts/draft-row';
import type { Engine } from '../engine';

const SEND_LATER = 'send-later';

/** Whether the draft leaves at a time that was set before, and perhaps with nobody there to see it. */
export function isScheduled({ metadata, store }: Engine, headerMessageId: string): boolean {
  const draft = draftNamed(store, headerMessageId);
  if (!draft) return false;
  const schedule = metadata.ofMessage(draft.id).find(({ pluginId }) => pluginId === SEND_LATER);
  return Boolean(schedule?.value?.['expiration']);
}

/**
 * Whether the person has sent or deleted the draft on another computer. Folders are looked at every few
 * minutes, and not at all while this computer sleeps, so its row may still be there.
 */
export async function isGoneElsewhere(engine: Engine, headerMessageId: string): Promise<boolean> {
  const { drafts, folders, log, places, server, store } = engine;
  const draft = draftNamed(store, headerMessageId);
  const folder = folders.withRole('drafts');
  // A text that no server has got yet cannot have been seen anywhere else.
  if (!draft || !folder || drafts.get(headerMessageId) || !places.digestOf(draft.id)) return false;
  try {
    const uids = await server.use('task', session =>
      session.inFolder(folder.path, open => open.uidsOfMessageId(headerMessageId)),
    );
    return uids.length === 0;
  } catch (error) {
    // A message that never leaves would be worse than one that comes twice.
    log.write('A scheduled draft could not be looked up', error);
    return false;
  }
}
