import { attachmentsAmong } from '../../app/src/flux/models/utils/attachments';
import { isFormerDraft } from '../../app/src/utils/gmail-folders';
import type {
  ContactJSON,
  FolderReference,
  FolderRole,
  MessageJSON,
  ThreadJSON,
} from '../model-json';
import { isSentBy, isSentByRule } from './sender';

/** What a thread says about itself: all of its row that follows from its messages. */
export type ThreadSummary = Pick<
  ThreadJSON,
  | 'snippet'
  | 'subject'
  | 'unread'
  | 'starred'
  | 'folders'
  | 'participants'
  | 'attachmentCount'
  | 'fmt'
  | 'lmrt'
  | 'lmst'
  | 'inAllMail'
>;

export type SummarizedMessage = Pick<
  MessageJSON,
  | 'date'
  | 'draft'
  | 'unread'
  | 'starred'
  | 'subject'
  | 'snippet'
  | 'files'
  | 'folder'
  | 'otherFolders'
  | 'from'
  | 'to'
  | 'cc'
  | 'bcc'
  | 'metadata'
>;

/** The client takes the first folder for the place that a thread leaves when it is archived. */
const FOLDER_ORDER: readonly FolderRole[] = [
  'inbox',
  'snoozed',
  '',
  'important',
  'starred',
  'archive',
  'all',
  'spam',
  'trash',
  'sent',
  'drafts',
];

const MOST_PARTICIPANTS = 50;

/** `messages`: all of the thread, at least one, in any order. */
export function summarizeThread(
  messages: readonly SummarizedMessage[],
  ownAddresses: readonly string[],
): ThreadSummary {
  const byDate = [...messages].sort((a, b) => a.date - b.date);
  const first = byDate[0];
  // What a rule forwards begins with the person's own signature, and would hide what was received.
  const last = byDate.findLast(message => !isSentByRule(message)) ?? first;
  const mail = byDate.filter(message => !message.draft);
  const isSpam = (message: SummarizedMessage) => message.folder.role === 'spam';
  const isThrownAway = (message: SummarizedMessage) =>
    message.folder.role === 'trash' || isFormerDraft(message);
  const kept = byDate.filter(message => !isSpam(message) && !isThrownAway(message));
  // The reader hides spam and deleted messages beside others, so they must not mark the thread.
  const shown = kept.length > 0 ? kept : byDate;
  // Spam can refer to any conversation; it must not lift one to the top of the list.
  const counted = mail.every(isSpam) ? mail : mail.filter(message => !isSpam(message));
  const received = counted.findLast(message => !isSentBy(ownAddresses, message));
  const lmst = mail.findLast(message => isSentBy(ownAddresses, message))?.date;
  return {
    subject: first.subject,
    snippet: last.snippet,
    unread: shown.some(message => message.unread),
    starred: shown.some(message => message.starred),
    folders: foldersOf(byDate),
    participants: participantsOf(byDate),
    attachmentCount: byDate.reduce((sum, { files }) => sum + attachmentsAmong(files).length, 0),
    fmt: first.date,
    // Lists are in this order, and a conversation without an answer has its place there too.
    lmrt: (received ?? counted[0] ?? first).date,
    ...(lmst !== undefined && { lmst }),
    inAllMail: kept.length > 0,
  };
}

function foldersOf(messages: readonly SummarizedMessage[]): FolderReference[] {
  const all = messages.flatMap(({ folder, otherFolders = [] }) => [folder, ...otherFolders]);
  const folders = new Map(all.map(folder => [folder.id, folder]));
  const place = ({ role }: FolderReference) => FOLDER_ORDER.indexOf(role);
  return [...folders.values()].sort((a, b) => place(a) - place(b) || (a.path < b.path ? -1 : 1));
}

/** Senders before recipients, each address once, with a name if any message gives one. */
function participantsOf(messages: readonly SummarizedMessage[]): ContactJSON[] {
  const people = new Map<string, ContactJSON>();
  const add = (contacts: readonly ContactJSON[]) => {
    for (const contact of contacts) {
      const key = (contact.email || contact.name).toLowerCase();
      const known = people.get(key);
      if (!known || isNameless(known)) people.set(key, contact);
    }
  };
  for (const message of messages) add(message.from);
  for (const message of messages) add([...message.to, ...message.cc, ...message.bcc]);
  return [...people.values()].slice(0, MOST_PARTICIPANTS);
}

function isNameless({ name, email }: ContactJSON): boolean {
  return name === '' || name.toLowerCase() === email.toLowerCase();
}
