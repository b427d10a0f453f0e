import type { MailboxPerspective } from 'quenby-exports';
import { wrapInQuotes } from './search-bar-util';

/** What keeps a search within the mailbox, the inbox too: without a word, a search goes through all of them. */
export function filterOf(perspective: MailboxPerspective): string {
  return perspective.isInbox() ? 'in:inbox ' : initialQueryOf(perspective);
}

/** What a search begins with, so that it stays within the mailbox that the window shows. */
export function initialQueryOf(perspective: MailboxPerspective): string {
  if (perspective.starred) return 'is:starred ';
  if (perspective.unread) return 'is:unread in:inbox ';
  if (perspective.isInbox()) return '';
  const places = new Set(
    perspective
      .categories()
      // The search knows folders by the names that people see, not by those of the server.
      .map(({ role, displayName }) => role || wrapInQuotes(displayName)),
  );
  if (places.size > 1) return `(in:${[...places].join(' OR in:')}) `;
  return places.size === 1 ? `in:${[...places][0]} ` : '';
}
