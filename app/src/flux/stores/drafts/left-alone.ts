import { hostOfWindow } from '../../../platform/current-platform';
import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import type { DraftEditingSession } from '../draft-editing-session';
import { composerWindowKey } from './composer-windows';
import * as OpenSessions from './open-sessions';

const PAUSE_MS = 5000;
/** A window may not be ready to answer yet, or go without an answer. */
const BEFORE_NEXT_QUESTION_MS = 1000;
/** Nobody writes for so long without a pause: the window hangs, and the message must leave. */
const LONGEST_WAIT_MS = 10 * 60_000;

/**
 * For the main window: resolves at once, or in the next pause of a person who is just writing the draft, in
 * whichever window. Half a sentence would leave, and the keys after it would be shortcuts that archive the
 * conversation.
 */
export async function whenLeftAlone({ headerMessageId, threadId }: Message): Promise<void> {
  const others = [composerWindowKey(headerMessageId), `thread-${threadId}`];
  await Promise.all(others.map(windowKey => pauseIn(windowKey, headerMessageId)));
  await pauseHere(headerMessageId);
}

/** Tells the main window of pauses in this one. */
export function tellOfPauses(): void {
  const awaited = new Set<string>();
  Actions.askForPause.listen(async headerMessageId => {
    if (AppEnv.isMainWindow() || awaited.has(headerMessageId)) return;
    awaited.add(headerMessageId);
    // What cannot be saved does not keep the message: it becomes a draft of its own.
    await pauseHere(headerMessageId).catch(error => AppEnv.reportError(error));
    awaited.delete(headerMessageId);
    Actions.tellOfPause(headerMessageId, AppEnv.getLoadSettings().windowKey!);
  });
}

function pauseIn(windowKey: string, headerMessageId: string): Promise<void> {
  return new Promise(resolve => {
    const stopListening = Actions.tellOfPause.listen((id, key) => {
      if (id === headerMessageId && key === windowKey) end();
    });
    const deadline = performance.now() + LONGEST_WAIT_MS;
    const ask = () => {
      const isOpen = hostOfWindow()?.state.openWindowKeys.includes(windowKey);
      if (isOpen && performance.now() < deadline) Actions.askForPause(headerMessageId);
      else end();
    };
    const timer = setInterval(ask, BEFORE_NEXT_QUESTION_MS);
    const end = () => {
      clearInterval(timer);
      stopListening();
      resolve();
    };
    ask();
  });
}

/** Resolves when everything is saved that was written in this window. */
async function pauseHere(headerMessageId: string): Promise<void> {
  const session = OpenSessions.held(headerMessageId);
  if (!session) return;
  await whenPaused(session);
  await session.changes.commit();
}

function whenPaused(session: DraftEditingSession): Promise<void> {
  const { changes } = session;
  if (!changes.isDirty() && !changes.isSaving()) return Promise.resolve();
  return new Promise(resolve => {
    const end = () => {
      stop();
      resolve();
    };
    let timer = setTimeout(end, PAUSE_MS);
    const stop = session.listen(() => {
      clearTimeout(timer);
      timer = setTimeout(end, PAUSE_MS);
    });
  });
}
