import type { Category } from '../models/category';
import type { Message } from '../models/message';

/** Folders whose messages only show when the person is looking at such a folder, or asks for them. */
export const FolderNamesHiddenByDefault: readonly string[] = ['spam', 'trash'];

type Place = Pick<Category, 'role'>;

const isHidden = ({ role }: Place) => FolderNamesHiddenByDefault.includes(role);

/** Whether the person is looking at nothing but such folders, as in the trash, or in a search there. */
export function areOnlyHidden(inView: readonly Place[]): boolean {
  return inView.length > 0 && inView.every(isHidden);
}

/** Those messages of a conversation that the person sees of it while these folders are in view. */
export function messagesShownIn(inView: readonly Place[], messages: readonly Message[]): Message[] {
  const liesHidden = ({ folder }: Message) => Boolean(folder) && isHidden(folder);
  if (areOnlyHidden(inView)) {
    return messages.filter(message => message.draft || liesHidden(message));
  }
  const isInView = ({ folder }: Message) => inView.some(({ role }) => role === folder.role);
  return messages.filter(message => !liesHidden(message) || isInView(message));
}
