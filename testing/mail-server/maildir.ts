import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { imapUtf7 } from '../../app/src/utils/imap-utf7';
import type { ImapOptions } from './dovecot-config';
import { giveTo, type ServerUser } from './server-user';

export interface StoredAs {
  /** Marks of the message. Without any list it arrives as new mail does. */
  readonly flags?: readonly MessageFlag[];
  /** When it arrived; otherwise now. */
  readonly date?: Date;
}

export type MessageFlag = '\\Seen' | '\\Flagged' | '\\Answered' | '\\Draft' | '\\Deleted';

const flagLetters: Readonly<Record<MessageFlag, string>> = {
  '\\Draft': 'D',
  '\\Flagged': 'F',
  '\\Answered': 'R',
  '\\Seen': 'S',
  '\\Deleted': 'T',
};

let written = 0;

/**
 * One account's mail on the server's disk. Writing here is a hundred times faster than over IMAP, and
 * the server notices at once. Folders are named as over IMAP, with prefix and separator.
 */
export class Maildir {
  private readonly known = new Set<string>();

  constructor(
    private readonly root: string,
    private readonly user: ServerUser,
    private readonly options: ImapOptions,
  ) {}

  /** The path of a folder from the names on the way to it; without names that of the inbox. */
  path(...names: readonly string[]): string {
    const { prefix = '', separator = '/' } = this.options;
    return names.length ? prefix + names.join(separator) : 'INBOX';
  }

  /** Stores a message byte for byte, and makes the folder when it is missing. */
  write(
    folder: string,
    message: string | Uint8Array,
    { flags, date = new Date() }: StoredAs = {},
  ): void {
    const directory = this.directoryOf(folder);
    this.make(directory);
    const seconds = Math.floor(date.getTime() / 1000);
    // The server numbers new files by the time in their names, so the order of writing is free.
    const name = `${seconds}.M${date.getMilliseconds()}000P${process.pid}Q${written++}.quenby`;
    const path = join(directory, 'tmp', name);
    writeFileSync(path, message, { mode: 0o600 });
    utimesSync(path, seconds, seconds);
    giveTo(this.user, path);
    const marks = flags
      ?.map(flag => flagLetters[flag])
      .sort()
      .join('');
    // A finished file appears all at once; the server must not read half of one.
    renameSync(
      path,
      join(directory, marks === undefined ? `new/${name}` : `cur/${name}:2,${marks}`),
    );
  }

  /**
   * Makes the server forget how it numbered a folder: UIDVALIDITY changes and every message gets
   * another UID. Sessions that have the folder open are thrown out.
   */
  renumber(folder: string): void {
    const directory = this.directoryOf(folder);
    for (const name of readdirSync(directory)) {
      if (name === 'dovecot-uidlist' || name.startsWith('dovecot.index'))
        rmSync(join(directory, name));
    }
  }

  /** Gives the UIDs of a folder to its messages the other way round, as if nothing had happened. */
  swapNumbers(folder: string): void {
    const path = join(this.directoryOf(folder), 'dovecot-uidlist');
    const [header, ...lines] = readFileSync(path, 'utf8').trimEnd().split('\n');
    const uids = lines.map(line => line.split(' ', 1)[0]!);
    const swapped = lines.map((line, index) => uids.at(-1 - index) + line.slice(line.indexOf(' ')));
    this.renumber(folder);
    writeFileSync(path, [header, ...swapped.reverse(), ''].join('\n'), { mode: 0o600 });
    giveTo(this.user, path);
  }

  /** Takes from the server the right to read a message that it has seen. It hangs up at each try. Returns the way back. */
  lock(folder: string, subject: string): () => void {
    const directory = join(this.directoryOf(folder), 'cur');
    const paths = readdirSync(directory).map(name => join(directory, name));
    const isIt = (path: string) => readFileSync(path, 'utf8').includes(`Subject: ${subject}\r\n`);
    const locked = paths.find(isIt)!;
    const { mode } = statSync(locked);
    chmodSync(locked, 0);
    return () => chmodSync(locked, mode);
  }

  private make(directory: string): void {
    if (this.known.has(directory)) return;
    this.known.add(directory);
    if (existsSync(join(directory, 'cur'))) return;
    const made = mkdirSync(join(directory, 'tmp'), { recursive: true, mode: 0o700 });
    for (const name of ['cur', 'new']) mkdirSync(join(directory, name), { mode: 0o700 });
    // Also the folders above that were missing.
    for (
      let path = join(directory, 'tmp');
      made && path.length >= made.length;
      path = dirname(path)
    ) {
      giveTo(this.user, path);
    }
    giveTo(this.user, join(directory, 'cur'), join(directory, 'new'));
  }

  private directoryOf(folder: string): string {
    if (folder === 'INBOX') return this.root;
    const { prefix = '', separator = '/', layout = 'fs' } = this.options;
    const parts = folder.slice(prefix.length).split(separator).map(imapUtf7.encode);
    return layout === 'fs' ? join(this.root, ...parts) : join(this.root, `.${parts.join('.')}`);
  }
}
