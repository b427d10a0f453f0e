import type { Logger } from 'imapflow';
import type { LogWriter } from '../log';

interface LogEntry {
  readonly src?: string;
  readonly msg?: string;
  readonly err?: {
    readonly responseStatus?: string;
    readonly responseText?: string;
    readonly serverResponseCode?: string;
    readonly response?: string | ServerAnswer;
  };
}

interface ServerAnswer {
  readonly attributes?: readonly { readonly section?: readonly { readonly value?: unknown }[] }[];
}

/** Why the server refused the last command. */
export interface LastRefusal {
  readonly text: string;
  readonly code: string;
}

/** Texts inside the protocol may be subjects and names. */
const QUOTED = /"(?:[^"\\]|\\.)*"/g;

/**
 * What the IMAP library tells about its work. It answers `false` for a refused command and gives
 * the reason only here, so this keeps the last one. With `verbose` it also writes the protocol
 * down; the library has blanked the lines that log in.
 */
export class ProtocolLog implements Logger {
  lastRefusal: LastRefusal = { text: '', code: '' };

  constructor(
    private readonly log: LogWriter,
    private readonly name: string,
    private readonly verbose: boolean,
  ) {}

  /** Spares the library from writing out every response that nobody would see. */
  isLevelEnabled(level: string): boolean {
    return level === 'warn' || (this.verbose && level === 'debug');
  }

  debug({ src, msg }: LogEntry): void {
    if (!this.verbose || !msg || (src !== 's' && src !== 'c')) return;
    this.log.write(`${this.name} ${src === 's' ? '<' : '>'} ${msg.replace(QUOTED, '"…"')}`);
  }

  warn({ err }: LogEntry): void {
    if (err?.responseStatus !== 'NO' && err?.responseStatus !== 'BAD') return;
    const { responseText = '', serverResponseCode, response } = err;
    this.lastRefusal = { text: responseText, code: serverResponseCode ?? codeIn(response) };
  }

  info(): void {
    // Would name the user and the server at every login.
  }

  error(): void {
    // The same error reaches the caller, who knows what it was doing.
  }
}

/** The library does not look for it when a FETCH is refused. */
function codeIn(response: string | ServerAnswer | undefined): string {
  const answer = typeof response === 'object' ? response : undefined;
  return String(answer?.attributes?.[0]?.section?.[0]?.value ?? '').toUpperCase();
}
