import { localized } from 'quenby-exports';
import { answerOf } from './answered';
import { CalendarGlyph, ForwardGlyph, PaperclipGlyph, ReplyGlyph } from './glyphs';
import type { RowShape } from './row-shape';
import type { ThreadListItem } from './thread-list-item';

interface RowIconsProps {
  readonly thread: ThreadListItem;
  readonly shape: RowShape;
}

/** What a conversation brings along, and how the user has answered. */
export function RowIcons({ thread, shape }: RowIconsProps) {
  const answer = answerOf(thread.__messages);
  return (
    <span className="row-icons">
      {shape.invite && <CalendarGlyph title={localized('Calendar invitation')} />}
      {shape.chips.length + shape.chipOverflow > 0 && (
        <PaperclipGlyph title={localized('Attachment')} />
      )}
      {answer === 'forwarded' && <ForwardGlyph title={localized('Forwarded')} />}
      {answer === 'replied' && <ReplyGlyph title={localized('Replied')} />}
    </span>
  );
}
