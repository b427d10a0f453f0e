import { closeSync, fstatSync, openSync, renameSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { Account } from './account';

const LARGEST_LOG = 5_000_000;
/** Looked at one by one: in a long answer of a server, a search for whole addresses takes minutes. */
const WORD = /[^\s<>"'(),;:\\[\]]+/g;

/** Where the parts of the engine write what has happened. */
export type LogWriter = Pick<EngineLog, 'write'>;

/**
 * The engine's own log, `drovan-<account id>.log`. Its end is shown to the user and travels in
 * error reports: what is written here may name folders, counts and error codes, but no subject, no
 * text and no address of a correspondent. Addresses are taken out of every line all the same,
 * because servers like to repeat them in their answers.
 */
export class EngineLog {
  private file: number;
  private size: number;
  private secrets: readonly string[] = [];

  private constructor(
    private readonly path: string,
    /** The protocols are to be written down as well. */
    readonly isVerbose: boolean,
  ) {
    this.file = openSync(path, 'a', 0o600);
    this.size = fstatSync(this.file).size;
  }

  static ofAccount(configDir: string, { id, imap, smtp }: Account, isVerbose = false): EngineLog {
    const log = new EngineLog(join(configDir, `drovan-${id}.log`), isVerbose);
    // Whatever a library puts into its messages, these must not show up.
    log.secrets = [imap.password, smtp.password].filter(secret => secret !== '');
    return log;
  }

  write(text: string, error?: unknown): void {
    const cause = error === undefined ? '' : `: ${describeError(error)}`;
    const line = `${new Date().toISOString()} ${this.harmless(text + cause)}\n`;
    try {
      this.size += writeSync(this.file, line);
      if (this.size > LARGEST_LOG) this.startAfresh();
    } catch {
      // A full disk must not end the engine: the mail matters, the log does not.
    }
  }

  private startAfresh(): void {
    closeSync(this.file);
    renameSync(this.path, `${this.path}.1`);
    this.file = openSync(this.path, 'a', 0o600);
    this.size = 0;
  }

  private harmless(text: string): string {
    let result = text.replace(/[\r\n]+/g, ' ');
    for (const secret of this.secrets) result = result.replaceAll(secret, '*********');
    return result.replace(WORD, word => (/.@./.test(word) ? '…@…' : word));
  }
}

/** What may be logged of an error. Never the object itself: the libraries keep passwords in it. */
export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const code = (error as { code?: unknown }).code;
  const cause = error.cause === undefined ? '' : ` (${describeError(error.cause)})`;
  return `${code ? `${String(code)} ` : ''}${error.message}${cause}`;
}
