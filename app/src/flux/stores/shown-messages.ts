import type { Message } from '../models/message';

/** Folders whose messages only show when the person is looking at such a folder, or asks for them. */
export const FolderNamesHiddenByDefault: readonly string[] = ['spam', 'trash'];

/** Those messages of a conversation that the person sees of it in a mailbox with this role. */
export function messagesShownIn(role: string | null, messages: readonly Message[]): Message[] {
  const liesHidden = ({ folder }: Message) => FolderNamesHiddenByDefault.includes(folder?.role);
  return FolderNamesHiddenByDefault.includes(role ?? '')
    ? messages.filter(message => message.draft || liesHidden(message))
    : messages.filter(message => !liesHidden(message));
}
