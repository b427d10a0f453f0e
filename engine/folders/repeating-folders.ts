import type { ListedFolder } from '../connection/imap-session';

const SHOW_OTHERS = ['\\All', '\\Flagged'];
const HOLD_MAIL = ['\\Archive', '\\Drafts', '\\Junk', '\\Sent', '\\Trash'];

/**
 * Without folders that only repeat what lies in the others. Each message would be there twice, and go altogether with
 * the one that somebody takes for the second. Only the server's marks tell them: people have folders named "All Mail",
 * too, and what they have brought along lies nowhere else.
 */
export function withoutRepeating(listed: readonly ListedFolder[]): readonly ListedFolder[] {
  const isMarked = ({ flags }: ListedFolder, marks: readonly string[]) =>
    marks.some(mark => flags.has(mark));
  const repeats = (folder: ListedFolder) =>
    isMarked(folder, SHOW_OTHERS) && !isMarked(folder, HOLD_MAIL);
  // Where the labels of messages show as folders, these have one above them that holds nothing itself.
  const labels = listed.find(({ path, flags }) => path === 'Labels' && flags.has('\\Noselect'));
  const hasAllMail = listed.some(folder => repeats(folder) && folder.flags.has('\\All'));
  const beginning = labels && hasAllMail ? `${labels.path}${labels.delimiter}` : undefined;
  return listed.filter(
    folder => !repeats(folder) && !(beginning && folder.path.startsWith(beginning)),
  );
}
