import { folderName } from '../../app/src/utils/folder-name';
import { separateSigns } from '../../app/src/utils/separate-signs';
import type { ContactJSON, FolderReference, MessageJSON } from '../model-json';
import { LONGEST_SEARCH_TEXT } from './body';
import { visibleText } from './visible-text';

/** The columns by which the search finds a thread. */
export interface SearchRow {
  readonly subject: string;
  readonly to_: string;
  readonly from_: string;
  readonly categories: string;
  readonly body: string;
}

export type SearchedMessage = Pick<
  MessageJSON,
  'hMsgId' | 'date' | 'subject' | 'from' | 'to' | 'cc' | 'bcc'
> & {
  /** `searchText` of its body, or `searchTextOf` what is stored; "" when it is not known yet. */
  readonly text: string;
};

/** `categories`: the folders and labels of the thread; `messages`: all of it, in any order. */
export function searchRow(
  categories: readonly FolderReference[],
  messages: readonly SearchedMessage[],
): SearchRow {
  const newestFirst = [...messages].sort((a, b) => b.date - a.date);
  // A message that lies in two folders would take the room of two.
  const texts = new Map(newestFirst.map(({ hMsgId, text }) => [hMsgId, text]));
  // Not the server's name: "in:inbox" would find all folders that a server keeps below the inbox.
  const folders = categories.map(({ role, path }) => role || folderName(path));
  return {
    subject: separateSigns(distinct(newestFirst.map(({ subject }) => subject)).join('\n')),
    to_: peopleText(newestFirst.flatMap(({ to, cc, bcc }) => [...to, ...cc, ...bcc])),
    from_: peopleText(newestFirst.flatMap(({ from }) => from)),
    categories: separateSigns(folders.join(' ')),
    body: separateSigns([...texts.values()].join('\n').slice(0, LONGEST_SEARCH_TEXT)),
  };
}

/** The searchable text of a body as the database holds it. */
export function searchTextOf(body: string, plaintext: boolean): string {
  const maxLength = LONGEST_SEARCH_TEXT;
  return plaintext ? body.slice(0, maxLength) : visibleText(body, { maxLength });
}

function peopleText(people: readonly ContactJSON[]): string {
  return separateSigns(distinct(people.flatMap(({ name, email }) => [name, email])).join(' '));
}

function distinct(texts: readonly string[]): string[] {
  return [...new Set(texts)].filter(text => text !== '');
}
