import { Actions, type Thread } from 'quenby-exports';

/** Shows the conversation in a window of its own, and the main window the list again. */
export function popOut(thread: Thread): void {
  Actions.popoutThread(thread);
  Actions.popSheet();
}

/** Brings it back into the main window. */
export function popIn(thread: Thread): void {
  Actions.focusThreadMainWindow(thread);
  AppEnv.close();
}
