import { Actions } from '../flux/actions';
import { keepInDraft } from '../flux/stores/drafts/typed-text';
import { afterFrames } from '../utils/after-frames';
import * as TypedAhead from './typed-ahead';

/** Only a window that has gone does not answer, though a busy one may take long. */
const LONGEST_WAIT_MS = 30_000;

/** What is still in the window where the person has begun. */
let awaited: { readonly headerMessageId: string; readonly arrival: Promise<void> } | null = null;

/**
 * Lets a composer window go on where the person has begun to write: the window that it was opened from has
 * the keys until this one gets the focus.
 *
 * @param isTypedAhead whether the person may have begun before this window was there
 * @returns what ends that
 */
export function goOnWithTypedText(headerMessageId: string, isTypedAhead = false): () => void {
  const keep: TypedAhead.KeepTypedText = typed => keepInDraft(headerMessageId, typed);
  let arrive = () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  const giveToComposer = () => {
    clearTimeout(timer);
    awaited = null;
    TypedAhead.giveTo(headerMessageId, keep);
    arrive();
  };
  const expectText = () => {
    // The next keys come behind that text, also while it is on its way.
    TypedAhead.begin(keep);
    awaited = { headerMessageId, arrival: new Promise(resolve => (arrive = resolve)) };
    clearTimeout(timer);
    timer = setTimeout(giveToComposer, LONGEST_WAIT_MS);
    Actions.askForTypedText(headerMessageId);
  };
  const stops = [
    Actions.handOverTypedText.listen((id, typed) => {
      if (id !== headerMessageId) return;
      TypedAhead.putBefore(typed, keep);
      giveToComposer();
    }),
    // Whoever answers a message once more comes back to the window that they have answered it in.
    Actions.announceTypedText.listen(id => {
      if (id === headerMessageId && !awaited) expectText();
    }),
  ];
  if (isTypedAhead) expectText();
  return () => {
    for (const stop of stops) stop();
    // The window would never close: it waits for what is on its way.
    if (isOnItsWay(headerMessageId)) giveToComposer();
  };
}

/** Whether no composer is to take the keys yet. */
export function isOnItsWay(headerMessageId: string): boolean {
  return headerMessageId === awaited?.headerMessageId;
}

/** Resolves when the composer has the text; undefined when there is none on its way. */
export function whenTypedTextIsHere(): Promise<void> | undefined {
  // The composer takes it before the page is drawn.
  return awaited?.arrival.then(() => new Promise(resolve => afterFrames(1, resolve)));
}
