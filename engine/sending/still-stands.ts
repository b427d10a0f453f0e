import { setTimeout as pause } from 'node:timers/promises';
import { copiesIn } from '../connection/copies';
import type { ListedMessage, OpenFolder } from '../connection/open-folder';
import { ConnectionLost } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import { copiesOf, draftNamed } from '../drafts/draft-row';
import type { DraftCopy } from '../drafts/stored-drafts';
import type { Engine } from '../engine';
import type { PlannedSending } from '../message';
import { KeyedError } from '../error-keys';
import { despiteLosses } from '../tasks/despite-losses';
import {
  addressesOf,
  isAllSaidBy,
  readSaid,
  type SaidElsewhere,
  type WrittenDraft,
} from './said-elsewhere';

const BETWEEN_LOOKS = 5000;
/** Some servers find nothing for a while, and a copy of sent mail may follow long after its draft has gone. */
const UNTIL_GONE = 20_000;
/** Clocks differ, also the server's from ours. */
const CLOCKS_DIFFER_BY = 15 * 60_000;
/** Somebody may go back to a window that has stayed open for days. Sent mail of many years can take minutes to search. */
const SENT_WITHIN = 30 * 86_400_000;
/** In a folder, for a message that may be the wanted one under another Message-ID. */
const MOST_LOOKED_AT = 200;

/** A draft as the server had it when somebody decided that it was to leave. */
export interface DecidedDraft {
  /** Where it lay, as far as this computer knew. */
  readonly copies: readonly DraftCopy[];
  /** False for what somebody has sent although it was gone from the server by then. */
  readonly wasThere: boolean;
  /** All it says was there too: whoever has sent it or thrown it away had that, and may have changed it. */
  readonly wasWhole?: boolean;
  /** Unix milliseconds. */
  readonly at: number;
  /** By which it leaves, and not because somebody has just sent it. */
  readonly planned?: Pick<PlannedSending, 'moment' | 'version'>;
}

/** The draft is not to be sent from here. */
export class NotFromHere extends KeyedError {
  constructor(reason: string) {
    super('send-failed', reason);
  }
}

/** The person has sent it on another device, or thrown it away: there is nothing left to do or to tell. */
export class LeftElsewhere extends NotFromHere {
  constructor() {
    super('Sent or deleted on another computer');
  }
}

/** It was sent on another device, and says something here that it did not say there. */
export class SaysMoreHere extends NotFromHere {
  constructor() {
    super('ErrorSentElsewhere');
  }
}

/** Another device has put off its moment, or decided that it does not leave by itself. */
export class DecidedElsewhere extends NotFromHere {
  constructor(readonly decision: PlannedSending) {
    super('Another device has decided anew when it leaves');
  }
}

/** Another device has put other words in the place of those that were about to leave. Now these are to leave. */
export class WrittenAnew extends NotFromHere {
  constructor() {
    super('Written on another device while it was about to leave');
  }
}

/** Another device has deleted or replaced it. Nobody knows whether the person still wants it to leave. */
export class DraftGone extends NotFromHere {
  /** @param replacedBy the numbers of drafts that may have taken its place, among the drafts */
  constructor(readonly replacedBy: readonly number[] = []) {
    super('ErrorDraftGone');
  }
}

/**
 * Undefined when no other device can have seen the draft: what the server never had always leaves.
 *
 * @param before what was decided earlier, if it does not leave because somebody has just sent it
 */
export function decidedDraft(
  engine: Engine,
  headerMessageId: string,
  before?: Pick<DecidedDraft, 'at' | 'planned'>,
): DecidedDraft | undefined {
  const draft = draftNamed(engine.store, headerMessageId);
  if (!draft || !engine.places.digestOf(draft.id)) return undefined;
  const copies = copiesOf(engine, draft.id);
  if (!before) return { at: Date.now(), copies, wasThere: copies.length > 0 };
  // Nobody has seen it in the trash and sent it from there.
  const trash = engine.folders.withRole('trash')?.path;
  const others = copies.filter(({ path }) => path !== trash);
  const wasWhole = before.planned !== undefined && !engine.drafts.get(headerMessageId);
  return { ...before, copies: others, wasThere: true, wasWhole };
}

/**
 * Whether a draft that is about to leave still stands: resolves when it does, and otherwise fails with what has
 * become of it. To be asked for as long as nobody has got it from here: later, what lies among sent mail may be
 * our own copy.
 *
 * @param patience how long to wait for the server's answer, in milliseconds. Without one, the draft leaves.
 */
export async function requireStanding(
  engine: Engine,
  draft: WrittenDraft,
  decided: DecidedDraft,
  patience?: number,
): Promise<void> {
  // Some of its recipients have got it from here before, and it is left for the others.
  if (engine.sentMail.hasReachedSome(draft.hMsgId)) return;
  let isMissing = false;
  const start = performance.now();
  // Also where the first look has taken as long.
  for (let looks = 0; looks < 2 || performance.now() - start < UNTIL_GONE; looks++) {
    const look = () => stands(engine, draft, decided);
    const answer = await answerInTime(engine, look, patience);
    if (answer === 'none' && !isMissing) return;
    if (answer === true) return;
    isMissing = true;
    await pause(BETWEEN_LOOKS);
  }
  throw new DraftGone();
}

/**
 * For a draft that no server has had: fails when it lies among sent mail. To be asked as `requireStanding`.
 *
 * @param patience how long to wait for the server's answer, in milliseconds. Without one, the draft leaves.
 */
export async function requireNeverSent(
  engine: Engine,
  draft: WrittenDraft,
  patience: number,
): Promise<void> {
  if (engine.sentMail.hasReachedSome(draft.hMsgId)) return;
  const look = () => requireUnsent(engine, draft).then(() => true);
  await answerInTime(engine, look, patience);
}

async function answerInTime(
  engine: Engine,
  look: () => Promise<boolean>,
  patience: number | undefined,
): Promise<boolean | 'none'> {
  if (patience === undefined) {
    const { signal } = new AbortController();
    return answerOrYes(engine, despiteLosses(engine.server, look, false, signal));
  }
  let isOver = false;
  const lookUntilOver = async (): Promise<boolean> => {
    // Nobody waits any more then, and the look may be what breaks the connection each time.
    if (isOver) return true;
    try {
      return await look();
    } catch (error) {
      if (error instanceof ConnectionLost) return lookUntilOver();
      throw error;
    }
  };
  return inTime(answerOrYes(engine, lookUntilOver()), patience).finally(() => {
    isOver = true;
  });
}

export async function inTime<T>(
  answer: Promise<T>,
  patience: number | undefined,
): Promise<T | 'none'> {
  if (patience === undefined) return answer;
  const end = new AbortController();
  const limit = pause(patience, 'none' as const, { signal: end.signal });
  limit.catch(() => undefined);
  return Promise.race([answer, limit]).finally(() => end.abort());
}

async function answerOrYes({ log }: Engine, answer: Promise<boolean>): Promise<boolean> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof NotFromHere) throw error;
    // A message that never leaves would be worse than one that comes twice.
    log.write('Nobody knows what has become of a draft', error);
    return true;
  }
}

/** Fails when the draft lies among sent mail: it has left already. */
export async function requireUnsent(
  engine: Engine,
  draft: WrittenDraft,
  decided: Pick<DecidedDraft, 'wasWhole'> = {},
): Promise<void> {
  const sent = await workIn(engine, engine.folders.withRole('sent')?.path, open =>
    readSent(open, draft.hMsgId),
  );
  if (sent) throw isAllSaid(sent, draft, decided) ? new LeftElsewhere() : new SaysMoreHere();
}

/**
 * Whether a message has left since the decision although its draft is still there: who was writing in it then on
 * another device has put a new copy in the place of the one that was sent.
 */
export async function hasLeftSince(
  engine: Engine,
  { hMsgId }: WrittenDraft,
  { at }: DecidedDraft,
): Promise<boolean> {
  if (engine.sentMail.hasReachedSome(hMsgId)) return false;
  const sentPath = engine.folders.withRole('sent')?.path;
  try {
    const since = new Date(at - CLOCKS_DIFFER_BY);
    const sent = await workIn(engine, sentPath, open => copiesIn(open, hMsgId, since));
    // People also copy what they sent long ago to the drafts, to send it once more.
    return sent?.some(({ date }) => date * 1000 > since.getTime()) ?? false;
  } catch (error) {
    if (!(error instanceof ConnectionLost)) throw error;
    // In a large folder the search may be what breaks it each time.
    engine.log.write('Nobody knows whether a scheduled draft has left', error);
    return false;
  }
}

/** False when nothing is found of the draft, nor of what has become of it. */
async function stands(
  engine: Engine,
  draft: WrittenDraft,
  decided: DecidedDraft,
): Promise<boolean> {
  const isThere = await isAmongDrafts(engine, draft.hMsgId, decided);
  const inFolder = <T>(role: 'drafts' | 'sent' | 'trash', work: (open: OpenFolder) => Promise<T>) =>
    workIn(engine, engine.folders.withRole(role)?.path, work);
  const sent = await inFolder('sent', open => readSent(open, draft.hMsgId));
  // With its draft still there it may have reached some people only.
  const isOver = (said: SaidElsewhere) => isAllSaid(said, draft, decided);
  if (sent) throw isThere !== true && isOver(sent) ? new LeftElsewhere() : new SaysMoreHere();
  if (isThere !== false || !decided.wasThere) return true;

  const like = (open: OpenFolder) => messagesLike(open, draft, decided);
  const alike = await inFolder('sent', async open => readSaid(open, (await like(open)).at(-1)));
  if (alike) throw isOver(alike) ? new LeftElsewhere() : new SaysMoreHere();
  // Many programs save a changed draft as a new message, and throw the former one away.
  const replacing = await inFolder('drafts', async open => {
    const later = isLater(engine, open, decided);
    return (await messagesLike(open, draft, decided, true)).filter(later);
  });
  if (replacing?.length) throw new DraftGone(replacing);
  const thrownAway = await inFolder('trash', async open =>
    readSaid(open, (await open.uidsOfMessageId(draft.hMsgId)).at(-1)),
  );
  if (thrownAway) throw isOver(thrownAway) ? new LeftElsewhere() : new DraftGone();
  return false;
}

function isAllSaid(
  said: SaidElsewhere,
  draft: WrittenDraft,
  { wasWhole = false }: Pick<DecidedDraft, 'wasWhole'>,
): boolean {
  return wasWhole || isAllSaidBy(said, draft);
}

async function readSent(open: OpenFolder, headerMessageId: string) {
  const since = new Date(Date.now() - SENT_WITHIN);
  return readSaid(open, (await open.uidsOfMessageId(headerMessageId, since)).at(-1));
}

/**
 * By its number too: not every server finds at once what has just come. Undefined when nobody can tell, since a
 * folder can't be opened.
 */
async function isAmongDrafts(
  engine: Engine,
  headerMessageId: string,
  { copies }: DecidedDraft,
): Promise<boolean | undefined> {
  const { folders, store } = engine;
  const row = draftNamed(store, headerMessageId);
  const known = [...copies, ...(row ? copiesOf(engine, row.id) : [])];
  const draftsPath = folders.withRole('drafts')?.path;
  // Elsewhere only where it lay before: it may have got into the trash since.
  const paths = new Set([...(draftsPath ? [draftsPath] : []), ...copies.map(({ path }) => path)]);
  let isKnown = true;
  for (const path of paths) {
    const isThere = await workIn(engine, path, async open => {
      const uids = known
        .filter(copy => copy.path === path && copy.uidValidity === open.uidValidity)
        .map(({ uid }) => uid);
      const found = await open.flags(uids);
      if (found.some(({ flags }) => !flags.has('\\Deleted'))) return true;
      return path === draftsPath && (await open.uidsOfMessageId(headerMessageId)).length > 0;
    });
    if (isThere) return true;
    if (isThere === undefined) isKnown = false;
  }
  return isKnown ? false : undefined;
}

/**
 * What has come into a folder since the decision with the draft's subject and recipients: other programs often
 * save and send a draft under a new Message-ID.
 */
async function messagesLike(
  open: OpenFolder,
  { hMsgId, subject, from, to, cc }: WrittenDraft,
  { at }: DecidedDraft,
  hasSameSender = false,
): Promise<number[]> {
  const since = new Date(at - CLOCKS_DIFFER_BY);
  const recipients = addressesOf(to, cc).join();
  const isLike = ({ arrivedAt, headers }: ListedMessage) =>
    !(headers instanceof Error) &&
    arrivedAt >= since &&
    headers.hMsgId !== hMsgId &&
    subject.trim() !== '' &&
    (!hasSameSender || addressesOf(headers.from).join() === addressesOf(from).join()) &&
    headers.subject.trim() === subject.trim() &&
    addressesOf(headers.to, headers.cc).join() === recipients;
  const recent = await open.listed((await open.uidsSince(since)).slice(-MOST_LOOKED_AT));
  return recent
    .filter(isLike)
    .map(({ uid }) => uid)
    .sort((a, b) => a - b);
}

/** Whether a message has come after the draft: another one may always have been like it. */
function isLater({ folders }: Engine, { uidValidity }: OpenFolder, { copies }: DecidedDraft) {
  const path = folders.withRole('drafts')?.path;
  const known = copies.filter(copy => copy.path === path && copy.uidValidity === uidValidity);
  return (uid: number) => known.length > 0 && known.every(copy => copy.uid < uid);
}

/** Undefined where there is no such folder, or it can't be opened: then nothing is known from there. */
async function workIn<T>(
  { log, server }: Engine,
  path: string | undefined,
  work: (open: OpenFolder) => Promise<T>,
): Promise<T | undefined> {
  if (!path) return undefined;
  try {
    return await server.use('task', session => session.inFolder(path, work));
  } catch (error) {
    if (!(error instanceof ServerRefusal)) throw error;
    log.write('A folder could not be searched for a draft', error);
    return undefined;
  }
}
