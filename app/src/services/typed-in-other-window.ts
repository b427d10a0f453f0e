import { Actions } from '../flux/actions';
import * as TypedAhead from './typed-ahead';

/**
 * The other window answers at once, unless it is busy. It has nothing any more when the person took long to
 * come here.
 */
const LONGEST_WAIT_MS = 5000;

/** Lets the composers of other windows have what is typed for them in this one. */
export function handOverTypedText(): void {
  Actions.askForTypedText.listen(headerMessageId => {
    if (!TypedAhead.isForOtherWindow(headerMessageId)) return;
    Actions.handOverTypedText(headerMessageId, TypedAhead.take(headerMessageId));
  });
}

/**
 * Goes on where the person has begun to write: the window that this one was opened from has the keys until
 * this one gets the focus.
 */
export function goOnWithTypedText(headerMessageId: string): void {
  const goOn = () => {
    // The next keys come behind that text, also while it is on its way.
    TypedAhead.begin(() => {});
    const giveToComposer = () => TypedAhead.giveTo(headerMessageId, () => {});
    const timer = setTimeout(giveToComposer, LONGEST_WAIT_MS);
    const stopListening = Actions.handOverTypedText.listen((id, typed) => {
      if (id !== headerMessageId) return;
      clearTimeout(timer);
      stopListening();
      TypedAhead.putBefore(typed);
      giveToComposer();
    });
    Actions.askForTypedText(headerMessageId);
  };
  if (document.hasFocus()) goOn();
  else window.addEventListener('focus', goOn, { once: true });
}
