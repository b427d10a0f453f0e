import { fetchBodies } from '../bodies/fetch-bodies';
import { copiesIn } from '../connection/copies';
import { ConnectionLost } from '../connection/server-connection';
import { draftNamed } from '../drafts/draft-row';
import type { Engine } from '../engine';
import type { Outgoing } from './dispatch';
import { currentDraft } from './record-sent';

const SEND_LATER = 'send-later';
/** In seconds. People can take back what they have sent for a minute at most. */
const JUST_NOW = 120;

/** Whether the draft leaves at a time that was set before, and perhaps with nobody there to see it. */
export function isScheduled({ metadata, store }: Engine, headerMessageId: string): boolean {
  const draft = draftNamed(store, headerMessageId);
  if (!draft) return false;
  const schedule = metadata.ofMessage(draft.id).find(({ pluginId }) => pluginId === SEND_LATER);
  if (!schedule?.value?.['expiration']) return false;
  // Sent here a moment ago: it need not wait until the server for incoming mail can be asked.
  const setAt = metadata.setAt({ class: 'Message', owner: draft.id }, SEND_LATER) ?? 0;
  const isJustSent = Math.abs(Date.now() / 1000 - setAt) < JUST_NOW;
  return !(schedule.value['isUndoSend'] && isJustSent);
}

/**
 * The message as the person has left it on whichever computer; null when they have sent or deleted it
 * there. Folders are looked at every few minutes, and not at all while this computer sleeps.
 */
export async function asLeftElsewhere(
  engine: Engine,
  outgoing: Outgoing,
): Promise<Outgoing | null> {
  const { drafts, folders, log, places, server, store } = engine;
  const { hMsgId } = outgoing.draft;
  const draft = draftNamed(store, hMsgId);
  const digest = draft && places.digestOf(draft.id);
  const folder = folders.withRole('drafts');
  // A text that no server has got yet cannot have been seen anywhere else.
  if (!digest || !folder || drafts.get(hMsgId)) return outgoing;
  try {
    const copies = await server.use('task', session =>
      session.inFolder(folder.path, open => copiesIn(open, hMsgId)),
    );
    const newest = copies.at(-1);
    if (!newest) return null;
    if (newest.digest === digest) return outgoing;
    await engine.findMoved();
    // Another program may keep a text of its own under the same Message-ID.
    if (places.digestOf(draft.id) === digest) return outgoing;
    const fetch = { engine, connection: server, urgency: 'task', isAsked: true } as const;
    await fetchBodies(fetch, places.of(draft.id));
    // The texts for single recipients were made of the former one.
    return { taskId: outgoing.taskId, draft: currentDraft(engine, outgoing.draft) };
  } catch (error) {
    // Until the server has been asked, nobody knows whether the draft has been sent.
    if (error instanceof ConnectionLost) return asLeftElsewhere(engine, outgoing);
    // A message that never leaves would be worse than one that comes twice.
    log.write('A scheduled draft could not be looked up', error);
    return outgoing;
  }
}
