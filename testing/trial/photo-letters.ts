/*
 * Builds one letter for each row of a table, all with the same text and files, so that they differ
 * only in how the files stand in the message.
 */
import type { FilesInText, Letter } from '../mailbox/mime';
import { circles, type Person } from '../mailbox/people';
import { photosAndForm } from '../mailbox/photos';

const forms: readonly (readonly [FilesInText, subject: string])[] = [
  ['mixed', 'Photos from a telephone'],
  ['alternative', 'Photos from a telephone, in colour'],
  ['img', 'Photos from a webmail'],
  ['object', 'Photos from a Mac'],
];

/** The same letter as four programs write it. */
export function photoLetters(to: Person, now: Date): Letter[] {
  const [from] = circles.mother as [Person];
  // The index sets them an hour apart: the first is three hours old, the fourth six.
  return forms.map(([filesInText, subject], i) => ({
    ...{ from, to: [to], subject, messageId: `photos-${filesInText}@example.net` },
    date: new Date(now.getTime() - (3 + i) * 3_600_000),
    text: 'The lake in the evening.\n\nThis one is from the new telephone.\n\nAnd what you have earned:\n\nPlease bring the towels back.',
    files: photosAndForm,
    filesInText,
  }));
}
