import * as TypedAhead from '../../../services/typed-ahead';
import { giveToOtherWindow } from '../../../services/typed-for-other-window';
import { keepInDraft } from './typed-text';

const TEXTS = 'input, textarea, [contenteditable=true]';

/**
 * Has the composer take the caret that will show the draft again. Until then, what the person types is kept
 * for it: it would be shortcuts. Whoever writes elsewhere by now is left alone.
 *
 * @param isInThisWindow where its composer will be
 */
export function goOnWriting(headerMessageId: string, isInThisWindow: boolean): void {
  if (document.activeElement?.matches(TEXTS)) return;
  const keep: TypedAhead.KeepTypedText = typed => keepInDraft(headerMessageId, typed);
  TypedAhead.begin(keep);
  const give = isInThisWindow ? TypedAhead.giveTo : giveToOtherWindow;
  give(headerMessageId, keep);
}
