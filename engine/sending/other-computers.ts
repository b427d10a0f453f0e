import {
  SEND_LATER,
  isHeld,
  isScheduled,
  storedSchedule,
} from '../../app/src/flux/models/send-schedule';
import { fetchBodies } from '../bodies/fetch-bodies';
import { ConnectionLost } from '../connection/server-connection';
import { draftNamed } from '../drafts/draft-row';
import type { Engine } from '../engine';
import type { Outgoing } from './dispatch';
import { currentDraft } from './record-sent';
import type { ScheduledDraft } from './scheduled-draft';

/** In seconds. People can take back what they have sent for a minute at most. */
const JUST_NOW = 120;

/**
 * Whether another computer may send the draft at the same time: it leaves at a moment that was set before,
 * and the server has shown it to everybody.
 */
export function mayLeaveElsewhere(
  { metadata, places, store }: Engine,
  headerMessageId: string,
): boolean {
  const draft = draftNamed(store, headerMessageId);
  if (!draft || !places.digestOf(draft.id)) return false;
  const schedule = storedSchedule(metadata.ofMessage(draft.id));
  if (!isScheduled(schedule)) return false;
  // Sent here a moment ago: it need not wait until the server for incoming mail can be asked.
  const setAt = metadata.setAt({ class: 'Message', owner: draft.id }, SEND_LATER) ?? 0;
  const isJustSent = Math.abs(Date.now() / 1000 - setAt) < JUST_NOW;
  return !(isHeld(schedule) && isJustSent);
}

/**
 * The message as the person has left it on whichever computer. Folders are looked at every few minutes, and
 * not at all while this computer sleeps.
 */
export async function asLeftElsewhere(
  engine: Engine,
  outgoing: Outgoing,
  scheduled: ScheduledDraft,
): Promise<Outgoing> {
  const { drafts, log, places, server, store } = engine;
  const { hMsgId } = outgoing.draft;
  const newest = await scheduled.claim();
  const draft = draftNamed(store, hMsgId);
  const digest = draft && places.digestOf(draft.id);
  // What was written here and is on no server yet is newer still.
  if (!newest || !draft || newest.digest === digest || drafts.get(hMsgId)) return outgoing;
  try {
    await engine.findMoved();
    // Another program may keep a text of its own under the same Message-ID.
    if (places.digestOf(draft.id) === digest) return outgoing;
    const fetch = { engine, connection: server, urgency: 'task', isAsked: true } as const;
    await fetchBodies(fetch, places.of(draft.id));
    // The texts for single recipients were made of the former one.
    return { taskId: outgoing.taskId, draft: currentDraft(engine, outgoing.draft) };
  } catch (error) {
    // Until the server has been asked, nobody knows what the person wants to say.
    if (error instanceof ConnectionLost) return asLeftElsewhere(engine, outgoing, scheduled);
    log.write('A scheduled draft could not be read again', error);
    return outgoing;
  }
}

/**
 * The draft has been sent or deleted on another computer. It would go with the next look at the folders
 * anyway, but whoever hears before that how the task has ended would take it for one that has not left.
 */
export function dropLeftElsewhere(engine: Engine, headerMessageId: string): void {
  const { drafts, store } = engine;
  const draft = draftNamed(store, headerMessageId);
  const isNewer = drafts.get(headerMessageId) !== undefined;
  if (draft && !isNewer) store.change('now', change => change.removeMessage(draft));
  void engine.findMoved();
}
