import type { FolderReference } from '../model-json';

/** Spam and deleted mail show apart from the rest of their conversation, and hardly anybody reads them. */
export function isShownApart({ role }: Pick<FolderReference, 'role'>): boolean {
  return role === 'spam' || role === 'trash';
}

/** What speaks for a conversation: all but these, unless there is nothing else. */
export function shownTogether<Message extends { readonly folder: Pick<FolderReference, 'role'> }>(
  messages: readonly Message[],
): readonly Message[] {
  const shown = messages.filter(({ folder }) => !isShownApart(folder));
  return shown.length > 0 ? shown : messages;
}
