import * as TypedAhead from '../../../services/typed-ahead';
import { keepInDraft } from './typed-text';

const TEXTS = 'input, textarea, [contenteditable=true]';

/**
 * Has the composer take the caret that is about to show the draft again. Until then, what the person types is
 * kept for it: they would be shortcuts. Whoever writes elsewhere by now is left alone.
 */
export function goOnWriting(headerMessageId: string): void {
  if (document.activeElement?.matches(TEXTS)) return;
  const keep: TypedAhead.KeepTypedText = typed => keepInDraft(headerMessageId, typed);
  TypedAhead.begin(keep);
  TypedAhead.giveTo(headerMessageId, keep);
}
