import type { Message } from '../../models/message';
import { DraftEditingSession } from '../draft-editing-session';

const sessions = new Map<string, DraftEditingSession>();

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
  sessions.set(headerMessageId, session);
  return session;
}

/** The session of a draft, opened if need be. That of a draft that is not there has no draft. */
export async function prepared(headerMessageId: string): Promise<DraftEditingSession> {
  const session = held(headerMessageId) ?? open(headerMessageId);
  // The next to ask may find what this one did not.
  if (!(await session.prepare())) end(session);
  return session;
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
