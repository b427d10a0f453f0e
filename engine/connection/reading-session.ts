import type { OpenFolder } from './open-folder';

/** An open folder for whoever only reads it. */
export type ReadableFolder = Pick<
  OpenFolder,
  | 'path'
  | 'uidValidity'
  | 'uidNext'
  | 'exists'
  | 'highestModseq'
  | 'uids'
  | 'uidsFrom'
  | 'listed'
  | 'structures'
  | 'parts'
  | 'sources'
>;

/** A login for whoever only reads: an `ImapSession`, or a `ThreadedSession` for many messages. */
export interface ReadingSession {
  readonly isOpen: boolean;
  whenClosed(listener: () => void): void;
  inFolder<T>(path: string, work: (folder: ReadableFolder) => Promise<T>): Promise<T>;
  proveAlive(): Promise<void>;
  received(): Promise<number>;
  close(): void;
}
