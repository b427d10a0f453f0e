import type { ImapSession, ListedFolder } from '../connection/imap-session';

const SHOW_OTHERS = ['\\All', '\\Flagged'];
const HOLD_MAIL = ['\\Archive', '\\Drafts', '\\Junk', '\\Sent', '\\Trash'];

/**
 * Without folders that only repeat what lies in the others. Each message would be there twice, and go altogether with
 * the one that somebody takes for the second. Only the server's marks tell them: people have folders named "All Mail",
 * too, and what they have brought along lies nowhere else.
 */
export function withoutRepeating(listed: readonly ListedFolder[]): readonly ListedFolder[] {
  const labels = beginningOfLabels(listed);
  return listed.filter(folder => !repeats(folder) && !(labels && folder.path.startsWith(labels)));
}

/**
 * What the paths of new folders begin with. A server that shows labels as folders takes new ones only below the
 * folder that it has for them.
 */
export function namespaceOfNewFolders(
  session: Pick<ImapSession, 'namespace' | 'offers'>,
  listed: readonly ListedFolder[],
): ImapSession['namespace'] {
  const folders = listed.find(isOnlyAbove('Folders'));
  if (!folders || !beginningOfLabels(listed) || session.offers('X-GM-EXT-1')) {
    return session.namespace;
  }
  const { path, delimiter } = folders;
  return { prefix: `${path}${delimiter}`, delimiter };
}

/** Where the labels of messages show as folders, these have one above them that holds nothing itself. */
function beginningOfLabels(listed: readonly ListedFolder[]): string | undefined {
  const labels = listed.find(isOnlyAbove('Labels'));
  const hasAllMail = listed.some(folder => repeats(folder) && folder.flags.has('\\All'));
  return labels && hasAllMail ? `${labels.path}${labels.delimiter}` : undefined;
}

const isOnlyAbove =
  (name: string) =>
  ({ path, flags }: ListedFolder) =>
    path === name && flags.has('\\Noselect');

function repeats(folder: ListedFolder): boolean {
  return isMarked(folder, SHOW_OTHERS) && !isMarked(folder, HOLD_MAIL);
}

function isMarked({ flags }: ListedFolder, marks: readonly string[]): boolean {
  return marks.some(mark => flags.has(mark));
}
