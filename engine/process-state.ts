import type { ClientOutput } from './line-protocol';

/** What keeps an engine from its work, for the notices that the client shows. */
export interface Obstacles {
  /** The mail server cannot be reached. */
  readonly connectionError: boolean;
  /** The mail server has not let this engine in yet. */
  readonly isLoginAwaited: boolean;
  /** The hosted service is there, and the mail server behind it refuses the mailbox's password. */
  readonly isLoginRefused: boolean;
  /** The mail server shows a certificate that nobody vouches for, or one that has expired. */
  readonly isCertificateRefused: boolean;
  /** Nothing can be stored: the disk is full, or does not answer. */
  readonly diskError: boolean;
  /** The mail server refuses drafts or copies of sent mail because the mailbox is full. */
  readonly isMailboxFull: boolean;
  /** The path of a folder whose mail cannot be read, time after time. */
  readonly unreadableFolder: string | null;
}

/** Tells the client how this engine fares, whenever that changes. */
export class ProcessState {
  private now: Obstacles = {
    connectionError: false,
    isLoginAwaited: true,
    isLoginRefused: false,
    isCertificateRefused: false,
    diskError: false,
    isMailboxFull: false,
    unreadableFolder: null,
  };
  /** At first the client still believes what an earlier engine has said last. */
  private isTold = false;

  constructor(
    private readonly accountId: string,
    private readonly output: ClientOutput,
  ) {}

  note(change: Partial<Obstacles>): void {
    const next = { ...this.now, ...change };
    const names = Object.keys(next) as (keyof Obstacles)[];
    const isNews = names.some(name => next[name] !== this.now[name]);
    if (this.isTold && !isNews) return;
    this.now = next;
    this.isTold = true;
    this.output.print({
      type: 'persist',
      modelClass: 'ProcessState',
      modelJSONs: [{ accountId: this.accountId, ...next }],
    });
  }
}
