/*
 * Lists the names in a conversation, with the unread ones marked, and the number of messages if
 * there are several. getTokens chooses the names, and renderSpans joins them into as few spans as
 * the marking needs.
 */
import { useSetting } from 'quenby-component-kit';
import type { Thread } from 'quenby-exports';
import { memo } from 'react';
import { getTokens, type ParticipantToken } from './participant-tokens';
import type { ThreadListItem } from './thread-list-item';

interface Span {
  readonly unread: boolean;
  readonly text: string;
}

/** Who takes part in a conversation, and how many messages it has. */
function Participants({ thread }: { readonly thread: ThreadListItem }) {
  const isDetailed = Boolean(useSetting('core.reading.detailedNames'));
  const spans = renderSpans(getTokens(thread), isDetailed);
  if (!thread.__messages) throw new Error('ThreadListParticipants requires __messages.');
  const { length } = thread.__messages;
  return (
    <div className="participants" dir="auto">
      <span className="participant-names">
        {spans.map(({ unread, text }, index) => (
          <span key={index} className={`unread-${unread}`}>
            {text}
          </span>
        ))}
      </span>
      {length > 1 && <span className="thread-count">{length}</span>}
    </div>
  );
}

/**
 * Compares the thread object alone, so a changed conversation must arrive as a new object.
 */
export const ThreadListParticipants = Object.assign(
  memo(Participants, (former, next) => former.thread === next.thread),
  { displayName: 'ThreadListParticipants' },
);

/** Read names first, then unread ones: a name that follows an unread one joins it. */
function renderSpans(tokens: readonly ParticipantToken[], isDetailed: boolean): Span[] {
  const spans: Span[] = [];
  tokens.forEach((token, index) => {
    const last = spans.at(-1);
    // Stands for names left out and is added to the span before it: "Ann" and 3 more give "Ann
    // +3". It needs a name ahead of it, as there is no span to extend otherwise.
    if ('more' in token) {
      spans.splice(-1, 1, { ...last!, text: `${last!.text} +${token.more}` });
      return;
    }
    const next = tokens[index + 1];
    // No comma after the last name or before a "+3".
    const separator = next && 'contact' in next ? ', ' : '';
    const text = `${nameOf(token.contact, tokens.length > 1 && !isDetailed)}${separator}`;
    // Read Ann, unread Bob and read Cy give "Ann, " as read and "Bob, Cy" as unread.
    if (!last || (token.unread && !last.unread)) spans.push({ unread: token.unread, text });
    else spans.splice(-1, 1, { ...last, text: `${last.text}${text}` });
  });
  return spans;
}

function nameOf(contact: Thread['participants'][number], compact: boolean): string {
  // Without a name the address is shown in full, compact or not.
  if (!contact.name) return contact.email;
  return contact.displayName({ includeAccountLabel: false, compact });
}
