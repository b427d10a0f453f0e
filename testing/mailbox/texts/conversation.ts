import type { Circle } from '../people';

/** A conversation as it might go; the texts have choices and placeholders, see `say`. */
export interface Conversation {
  readonly life: 'private' | 'work';
  readonly with: Circle;
  readonly subject: string;
  readonly messages: readonly Line[];
}

export interface Line {
  /** Who writes: the other person, the mailbox's owner, or somebody else of the same circle. */
  readonly by: 'them' | 'me' | 'another';
  readonly text: string;
  /** Names of attached files; a picture whose name begins with "cid:" stands in the text. */
  readonly files: readonly string[];
}

const line =
  (by: Line['by']) =>
  (text: string, ...files: readonly string[]): Line => ({ by, text, files });

export const them = line('them');
export const me = line('me');
export const another = line('another');

export const talk = (
  life: Conversation['life'],
  circle: Circle,
  subject: string,
  ...messages: readonly Line[]
): Conversation => ({ life, with: circle, subject, messages });
