import { TOO_MUCH_ASKED } from '../error-keys';

/** The code for what the person has no right to. */
export const NO_CHANGES_HERE = 'NOPERM';

/** Codes that ask for patience. */
const BUSY = 'INUSE';
const PASSING = ['UNAVAILABLE', BUSY];

/**
 * The server understood the command and said no: no right, no room, no such folder. Trying again
 * at once would not help, unlike after a lost connection.
 */
export class ServerRefusal extends Error {
  constructor(
    /** The command that was refused. */
    readonly what: string,
    /** The server's own words, for the person. */
    readonly response: string,
    /** The code in brackets that some servers add, such as OVERQUOTA or NONEXISTENT. */
    readonly serverResponseCode = '',
  ) {
    super(`${what} - the server refused: ${response || 'no reason given'}`);
  }

  /** Gmail answers nothing for a while to whoever has asked for much. It counts further questions, too. */
  get isForTooMuch(): boolean {
    return TOO_MUCH_ASKED.test(this.response);
  }

  /** It will be done in a while: there is nothing that the person could do about it. */
  get isPassing(): boolean {
    return this.isForTooMuch || PASSING.includes(this.serverResponseCode);
  }

  /** Somebody else has locked the folder. All others may be free. */
  get isBusy(): boolean {
    return this.serverResponseCode === BUSY && !this.isForTooMuch;
  }

  /** Older servers say so in words only, as below. */
  get isForWantOfRoom(): boolean {
    if (this.isPassing) return false;
    return this.serverResponseCode === 'OVERQUOTA' || /quota/i.test(this.response);
  }

  get isForWantOfRights(): boolean {
    return (
      this.serverResponseCode === NO_CHANGES_HERE || /permission|read-only/i.test(this.response)
    );
  }

  /** Then nothing can be said of the folder. Other refusals may be about a single message in it. */
  get isOfWholeFolder(): boolean {
    return this.isForTooMuch || this.what.startsWith('SELECT ');
  }
}

export function isForTooMuch(error: unknown): boolean {
  return error instanceof ServerRefusal && error.isForTooMuch;
}

/** Whether the library's error is about a command that the server refused. */
export function isRefusal(error: unknown): boolean {
  const { responseStatus } = error as { responseStatus?: string };
  return responseStatus === 'NO' || responseStatus === 'BAD';
}
