import type { FoundSource, ListedMessage, OpenFolder } from './open-folder';

type UnchangedParts = Pick<
  OpenFolder,
  | 'path'
  | 'uidValidity'
  | 'uidNext'
  | 'exists'
  | 'highestModseq'
  | 'uids'
  | 'uidsFrom'
  | 'structures'
  | 'parts'
>;

/** An open folder for whoever only reads it. */
export interface ReadableFolder extends UnchangedParts {
  /** `next`: what will be asked for after these. */
  listed(uids: readonly number[], next?: readonly number[]): Promise<ListedMessage[]>;
  smallSources(
    uids: readonly number[],
    largest: number,
    next?: readonly number[],
  ): AsyncGenerator<FoundSource>;
}

/** In bytes. */
export interface Traffic {
  /** How much the server has said so far. */
  readonly received: number;
  /** What the system has not got off yet. While a message goes up, this alone moves, up and down. */
  readonly underWay: number;
}

/** A login for whoever only reads: an `ImapSession`, or a `ThreadedSession` for many messages. */
export interface ReadingSession {
  readonly isOpen: boolean;
  whenClosed(listener: () => void): void;
  inFolder<T>(path: string, work: (folder: ReadableFolder) => Promise<T>): Promise<T>;
  proveAlive(): Promise<void>;
  traffic(): Promise<Traffic>;
  close(): void;
}
