import * as TypedAhead from '../../../services/typed-ahead';
import { giveToOtherWindow } from '../../../services/typed-for-other-window';
import * as OpenSessions from './open-sessions';
import { keepInDraft } from './typed-text';

const TEXTS = 'input, textarea, [contenteditable=true]';

interface Places {
  /** Where its composer will be. */
  readonly isInThisWindow: boolean;
  /** Gets the text when there is no draft any more: it was taken back too late. */
  readonly keepElsewhere: TypedAhead.KeepTypedText;
}

/**
 * Has the composer take the caret that will show the draft again. Until then, what the person types is kept
 * for it: it would be shortcuts. Whoever writes elsewhere by now is left alone.
 */
export function goOnWriting(
  headerMessageId: string,
  { isInThisWindow, keepElsewhere }: Places,
): void {
  if (document.activeElement?.matches(TEXTS)) return;
  const keep: TypedAhead.KeepTypedText = async typed => {
    const session = await OpenSessions.prepared(headerMessageId);
    await (session.draft() ? keepInDraft(headerMessageId, typed) : keepElsewhere(typed));
  };
  TypedAhead.begin(keep);
  const give = isInThisWindow ? TypedAhead.giveTo : giveToOtherWindow;
  give(headerMessageId, keep);
}
