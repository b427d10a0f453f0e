import {
  SEND_LATER,
  isDue,
  isHeld,
  isScheduled,
  storedSchedule,
} from '../../app/src/flux/models/send-schedule';
import { fetchBodies } from '../bodies/fetch-bodies';
import type { Copy } from '../connection/copies';
import { destroyDraft } from '../drafts/destroy-draft';
import { draftNamed, idForDraft, showDraft } from '../drafts/draft-row';
import { keepApart } from '../drafts/late-text';
import { NONE_OF_OURS } from '../drafts/unseen-text';
import type { Engine } from '../engine';
import type { PlannedSending } from '../message';
import type { MessageJSON, TaskJSON } from '../model-json';
import { despiteLosses } from '../tasks/despite-losses';
import type { SendDraftTask } from '../tasks/send-draft-task';
import { taskErrorOf } from '../tasks/task-error';
import { keepPlannedSending, plannedSendingOf } from './announced-sending';
import type { DecidedDraft } from './decided-draft';
import type { Outgoing } from './dispatch';
import { passOn } from './lost-drafts';
import { currentDraft } from './record-sent';
import type { ScheduledDraft } from './scheduled-draft';
import type { NotFromHere } from './verdict';

/** In seconds. People can take back what they have sent for a minute at most. */
const JUST_NOW = 120;

/**
 * What was decided about a draft that other computers may send at the same time: it leaves at a moment that was
 * set before, and the server has shown it to everybody.
 */
export function decidedBefore(
  { metadata, places, store }: Engine,
  headerMessageId: string,
): Pick<DecidedDraft, 'at' | 'planned'> | undefined {
  const draft = draftNamed(store, headerMessageId);
  if (!draft || !places.digestOf(draft.id)) return undefined;
  const items = metadata.ofMessage(draft.id);
  const schedule = storedSchedule(items);
  // Before its time, what another device is to send leaves from here only by hand.
  if (!isScheduled(schedule) || (schedule?.setBy && !isDue(schedule))) return undefined;
  // Sent here a moment ago: it need not wait until the server for incoming mail can be asked.
  const setAt = metadata.setAt({ class: 'Message', owner: draft.id }, SEND_LATER) ?? 0;
  const isJustSent = Math.abs(Date.now() / 1000 - setAt) < JUST_NOW;
  if (isHeld(schedule) && isJustSent) return undefined;
  const version = items.find(({ pluginId }) => pluginId === SEND_LATER)!.v;
  const leavesByMoment = isDue(schedule) && !isHeld(schedule);
  const planned = { moment: schedule!.expiration!, version };
  return { at: setAt * 1000, ...(leavesByMoment && { planned }) };
}

/**
 * The message as the person has left it on whichever computer. Folders are looked at every few minutes, and
 * not at all while this computer sleeps.
 *
 * @param isWrittenAnew whether the given words are known to be older than the server's
 */
export async function asLeftElsewhere(
  engine: Engine,
  outgoing: Outgoing,
  scheduled: ScheduledDraft,
  callOff: AbortSignal,
  isWrittenAnew = false,
): Promise<Outgoing> {
  const { drafts, folders, log, places, server, store } = engine;
  const { hMsgId } = outgoing.draft;
  const newest = await scheduled.claim();
  const draft = draftNamed(store, hMsgId);
  // By its number: some programs keep the date of a draft that they change.
  const isKnown = ({ id }: MessageJSON, { uid }: Copy) =>
    places.at(folders.withRole('drafts')?.id ?? '', uid)?.messageId === id;
  // What was written here and is on no server yet is newer still.
  if (!newest || !draft || drafts.get(hMsgId)) return outgoing;
  // The engine reads on while a message waits: what it knows by now may be newer than the given words.
  const isNewer = isWrittenAnew || scheduled.isWrittenSince(newest);
  if (isKnown(draft, newest) && !isNewer) return outgoing;
  const read = async () => {
    await engine.findMoved();
    // Another program may keep a text of its own under the same Message-ID.
    if (!isKnown(draft, newest)) return outgoing;
    const fetch = { engine, connection: server, urgency: 'task', isAsked: true } as const;
    await fetchBodies(fetch, places.of(draft.id));
    // The texts for single recipients were made of the former one.
    return { taskId: outgoing.taskId, draft: currentDraft(engine, outgoing.draft) };
  };
  try {
    // Until the server has been asked, nobody knows what the person wants to say.
    return await despiteLosses(server, read, false, callOff);
  } catch (error) {
    callOff.throwIfAborted();
    log.write('A scheduled draft could not be read again', error);
    return outgoing;
  }
}

/**
 * The draft is not sent from here. Returns what the client finds on the task: nothing when the person has dealt
 * with it elsewhere, and else why it stays.
 */
export async function endUnsent(
  engine: Engine,
  task: SendDraftTask,
  {
    sent,
    planned,
    wasWhole,
  }: { readonly sent: Outgoing['draft'] } & Pick<DecidedDraft, 'planned' | 'wasWhole'>,
  error: NotFromHere,
): Promise<Partial<TaskJSON>> {
  const { verdict } = error;
  const schedule = storedSchedule(engine.metadata.ofMessage(idForDraft(engine, sent.hMsgId)));
  if (planned && schedule?.setBy && verdict.is !== 'decided anew') {
    // This was only to help out. The device whose decision it was keeps the draft, and tells the person.
    void engine.findMoved();
    return { status: 'cancelled' };
  }
  const draft = currentDraft(engine, sent);
  switch (verdict.is) {
    case 'dealt with':
      dropDraft(engine, sent.hMsgId);
      return {};
    case 'decided anew':
      showDecision(engine, sent.hMsgId, verdict.decision);
      return { status: 'cancelled' };
    case 'gone':
      // Words that were only here would go with their draft.
      if (planned && wasWhole) {
        const { serverScheduled } = schedule ?? {};
        const passed = { expiration: planned.moment, ...(serverScheduled && { serverScheduled }) };
        if (await passOn(engine, verdict.replacedBy, passed)) {
          dropDraft(engine, sent.hMsgId);
          return { status: 'cancelled' };
        }
      }
      keepAsNew(engine, draft);
      return { error: taskErrorOf(error) };
    case 'sent with less':
      return keepRest(engine, task, draft, error);
    case 'in doubt':
      return { error: taskErrorOf(error) };
  }
}

/** What was sent on another device lacks something that the draft says. */
function keepRest(
  engine: Engine,
  task: SendDraftTask,
  draft: Outgoing['draft'],
  error: NotFromHere,
): Partial<TaskJSON> {
  // Many servers drop a second message under the same Message-ID without a word.
  const kept = keepApart(engine, draft, Date.now());
  dropDraft(engine, draft.hMsgId);
  if (!kept) return {};
  engine.store.change('now', change => showDraft(change, engine, kept));
  // The client opens the draft that it finds there.
  const shown = { ...task.draft, body: undefined, hMsgId: kept.draft.hMsgId };
  return { error: taskErrorOf(error), draft: shown };
}

/** Also when the client has noted meanwhile that nothing is planned any more. */
function showDecision(engine: Engine, headerMessageId: string, decision: PlannedSending): void {
  const draft = draftNamed(engine.store, headerMessageId);
  if (draft) {
    const known = plannedSendingOf(engine, draft.id)?.version ?? 0;
    const version = Math.max(decision.version, known);
    engine.store.change('now', change =>
      keepPlannedSending(change, engine, draft.id, { ...decision, version }),
    );
  }
  void engine.findMoved();
}

/**
 * It would go with the next look at the folders anyway, but whoever hears before that how the task has ended
 * would take it for one that has not left. What lies in the trash stays there.
 */
export function dropDraft(engine: Engine, headerMessageId: string): void {
  const draft = draftNamed(engine.store, headerMessageId);
  if (draft) {
    const { id, threadId, files } = draft;
    const digests = [engine.places.digestOf(id)];
    const removed = { headerMessageId, threadId, files, copies: [], digests };
    engine.store.change('now', change => destroyDraft(change, engine, id, removed));
  }
  void engine.findMoved();
}

/**
 * As if no server had ever had it: otherwise it would go with the copy that is gone, and never leave. What another
 * device has put there under its Message-ID stays, also with the same date.
 */
export function keepAsNew(engine: Engine, draft: Outgoing['draft']): void {
  const id = idForDraft(engine, draft.hMsgId);
  const stored = { id, draft, savedAt: Date.now(), copies: [NONE_OF_OURS] };
  engine.drafts.forgetCopies(draft.hMsgId);
  engine.drafts.save(stored);
  engine.drafts.forgetLost(draft.hMsgId);
  engine.store.change('now', change => {
    showDraft(change, engine, stored);
    change.database.run("UPDATE EngineMessage SET digest = '' WHERE id = ?", stored.id);
  });
}
