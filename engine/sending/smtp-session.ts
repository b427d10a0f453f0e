import { Readable } from 'node:stream';
import { domainToASCII } from 'node:url';
import SMTPConnection, { type SMTPConnectionSendInfo } from 'nodemailer/lib/smtp-connection';
import type { ServerLogin } from '../account';
import { KeyedError } from '../error-keys';
import type { EngineLog } from '../log';
import { untilArrived } from './arrival';
import { LONGEST_SILENCE, smtpOptions } from './smtp-options';

/** Once it has a message, a server may look through it for long before it answers. */
const LONGEST_LAST_ANSWER = 10 * 60_000;
const PIECE = 65_536;

export interface Envelope {
  readonly from: string;
  readonly to: readonly string[];
}

/** A recipient whom the server does not accept, in an error with its answer. */
export interface RefusedRecipient {
  readonly address: string;
  readonly error: Error;
}

/** One login at the server that takes outgoing mail. */
export class SmtpSession {
  /** Fails with the connection. Not every call of the library hears of that by itself. */
  private readonly lost: Promise<never>;

  private constructor(private readonly connection: SMTPConnection) {
    this.lost = new Promise((_resolve, reject) => connection.on('error', reject));
    this.lost.catch(() => undefined);
  }

  static async open(login: ServerLogin, log: EngineLog): Promise<SmtpSession> {
    if (!login.host) throw new KeyedError('ErrorNoValidServerFound', 'No SMTP server is set');
    const { auth, ...options } = smtpOptions(login);
    let isLoggedIn = false;
    const logger = protocolLogger(log, () => isLoggedIn);
    const connection = new SMTPConnection({
      ...options,
      ...(log.isVerbose && { logger, transactionLog: true }),
    });
    const session = new SmtpSession(connection);
    try {
      await session.until(done => connection.connect(done));
      if (auth && connection.allowsAuth) await session.until(done => connection.login(auth, done));
    } catch (error) {
      connection.close();
      throw error;
    }
    isLoggedIn = true;
    return session;
  }

  /**
   * Hands a message over. Until `beforeEnd` is called the server does not have all of it and must
   * not deliver it; from then on only its answer tells. After a failure it is never called. Returns
   * the recipients that the server refused, all of them perhaps.
   */
  async send(
    { from, to }: Envelope,
    message: Buffer,
    beforeEnd: () => void,
  ): Promise<RefusedRecipient[]> {
    const { connection } = this;
    // The message before this one may have given the server longer.
    if (connection._socket) connection._socket.setTimeout(LONGEST_SILENCE);
    let isOver = false;
    const content = async function* () {
      // In pieces: handed over at once, all of it would count as sent long before it is.
      for (let start = 0; start < message.length; start += PIECE) {
        yield message.subarray(start, start + PIECE);
      }
      const socket = connection._socket;
      // Without the last line of all, which follows now, the server must not deliver what it has.
      if (!socket || !(await untilArrived(socket)) || isOver) return;
      beforeEnd();
      socket.setTimeout(LONGEST_LAST_ANSWER);
    };
    const recipients = to.map(withAsciiDomain);
    const envelope = { from: withAsciiDomain(from), to: recipients, size: message.length };
    const refusalOf = (error: RecipientError): RefusedRecipient => ({
      address: to[recipients.indexOf(error.recipient ?? '')] ?? '',
      error,
    });
    try {
      const stream = Readable.from(content(), { objectMode: false });
      const info = await this.until<SMTPConnectionSendInfo>(done =>
        connection.send(envelope, stream, done),
      );
      return (info?.rejectedErrors ?? []).map(refusalOf);
    } catch (error) {
      const { rejectedErrors } = error as { rejectedErrors?: readonly RecipientError[] };
      if (rejectedErrors?.length === to.length) return rejectedErrors.map(refusalOf);
      throw error;
    } finally {
      isOver = true;
    }
  }

  /** Says goodbye, as long as no message is under way. */
  quit(): void {
    this.connection.quit();
  }

  /** A message that is under way is dropped by the server. */
  close(): void {
    this.connection.close();
  }

  private until<T>(
    start: (done: (error?: Error | null, result?: T) => void) => void,
  ): Promise<T | undefined> {
    const end = new Promise<T | undefined>((resolve, reject) => {
      start((error, result) => (error ? reject(error) : resolve(result)));
    });
    return Promise.race([end, this.lost]);
  }
}

/** Writes down what the library tells, but for the lines that log in. */
function protocolLogger(log: EngineLog, isLoggedIn: () => boolean) {
  return {
    debug({ tnx }: { readonly tnx?: string }, line: string) {
      const arrow = { client: '>', server: '<' }[tnx ?? ''];
      if (arrow && isLoggedIn()) log.write(`smtp ${arrow} ${line}`);
    },
    info() {
      // Names the user and the server.
    },
    error() {
      // The same error reaches the caller, who knows what it was doing.
    },
  };
}

type RecipientError = Error & { readonly recipient?: string };

/** Domains in other scripts have a second form, which every server understands. */
function withAsciiDomain(address: string): string {
  const at = address.lastIndexOf('@') + 1;
  return address.slice(0, at) + (domainToASCII(address.slice(at)) || address.slice(at));
}
