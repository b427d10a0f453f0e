import type { Message } from '../../models/message';
import { isHeld, scheduleOf } from '../../models/send-schedule';
import { DraftEditingSession } from '../draft-editing-session';
import { isOnItsWay } from './departures';

/** In the order in which somebody has last wanted them. */
const sessions = new Map<string, DraftEditingSession>();

/** For whoever comes back to a draft, or works on it without showing it. */
const MOST_UNUSED = 20;

/** The session of a draft that is open in this window. */
export function held(headerMessageId: string): DraftEditingSession | undefined {
  return sessions.get(headerMessageId);
}

export function all(): readonly DraftEditingSession[] {
  return [...sessions.values()];
}

/** Opens a draft. A session that it had before goes on for whoever holds that. */
export function open(headerMessageId: string, draft?: Message): DraftEditingSession {
  const session = new DraftEditingSession(headerMessageId, draft);
  keep(session);
  return session;
}

/** The session of a draft, opened if need be. When there is no such draft, its `draft()` is null. */
export async function prepared(headerMessageId: string): Promise<DraftEditingSession> {
  const session = held(headerMessageId) ?? new DraftEditingSession(headerMessageId);
  keep(session);
  // The next to ask may find what this one did not.
  if (!(await session.prepare())) end(session);
  return session;
}

/**
 * For whoever changes a draft without showing it. Null when it is not there, or on its way: it reaches its
 * readers as it was sent. What "Send Later" holds can still be written in.
 */
export async function toWriteIn(headerMessageId: string): Promise<DraftEditingSession | null> {
  const session = await prepared(headerMessageId);
  const draft = session.draft();
  // This window may not know yet that another one has sent it.
  const isSent = isOnItsWay(headerMessageId) || (draft !== null && isHeld(scheduleOf(draft)));
  return draft && !isSent ? session : null;
}

/** Whether the next letter would be written in it. Whoever pauses in the text has not finished it. */
export function hasKeyboard(session: DraftEditingSession): boolean {
  return document.hasFocus() && (session.draft()?.bodyEditorState.isFocused ?? false);
}

/** What is not saved by now is gone. */
export function end(session: DraftEditingSession): void {
  const { headerMessageId } = session;
  session.teardown();
  if (held(headerMessageId) === session) sessions.delete(headerMessageId);
}

/** Before the window goes. */
export function forgetAll(): void {
  sessions.clear();
}

function keep(session: DraftEditingSession): void {
  sessions.delete(session.headerMessageId);
  sessions.set(session.headerMessageId, session);
  // A main window stays open for weeks, and would hold the text of all that was written meanwhile.
  const unused = all().filter(session => !session.isInUse());
  for (const session of unused.slice(0, -MOST_UNUSED)) end(session);
}
