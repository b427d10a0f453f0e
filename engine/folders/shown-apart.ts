import type { FolderReference } from '../model-json';

/** Spam and deleted mail show apart from the rest of their conversation, and hardly anybody reads them. */
export function isShownApart({ role }: Pick<FolderReference, 'role'>): boolean {
  return role === 'spam' || role === 'trash';
}
