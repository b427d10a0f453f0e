import type { FolderRole } from '../model-json';

/** What has been read of a folder so far. */
export interface ReadSoFar {
  readonly role: FolderRole;
  readonly messages: number;
  readonly isComplete: boolean;
}

export interface Portion<Folder> {
  readonly folder: Folder;
  readonly count: number;
  /** More of the same folder will follow at once, if there is more. */
  readonly goesOn: boolean;
}

/** After each other: what a person looks for first comes first. Roles in the order of reading. */
const STAGES: readonly (readonly (readonly [FolderRole | 'others', number])[])[] = [
  [['inbox', 100]],
  [
    ['inbox', 500],
    ['sent', 200],
    ['drafts', Infinity],
    ['others', 100],
    ['all', 100],
    ['spam', 100],
    ['trash', 100],
  ],
  [
    ['inbox', Infinity],
    ['sent', Infinity],
    ['others', Infinity],
    ['spam', Infinity],
    ['trash', Infinity],
    // Repeats what the other folders hold, where there is such a folder.
    ['all', Infinity],
  ],
];

const NAMED = new Set<FolderRole>(['inbox', 'sent', 'drafts', 'all', 'spam', 'trash']);

/** Which messages to read next, `most` at once; undefined once everything is known. */
export function nextPortion<Folder extends ReadSoFar>(
  folders: readonly Folder[],
  most: number,
): Portion<Folder> | undefined {
  const waiting = folders.filter(({ isComplete }) => !isComplete);
  for (const [name, wanted] of STAGES.flat()) {
    const folder = waiting.find(
      ({ role, messages }) =>
        messages < wanted && (name === 'others' ? !NAMED.has(role) : role === name),
    );
    if (!folder) continue;
    const left = wanted - folder.messages;
    return { folder, count: Math.min(most, left), goesOn: left > most };
  }
  return undefined;
}
