import type { Socket } from 'node:net';
import { ImapFlow, type ImapFlowOptions, type ListResponse, type StatusObject } from 'imapflow';
import { imapUtf7 } from '../../app/src/utils/imap-utf7';
import type { ServerLogin } from '../account';
import { KeyedError } from '../error-keys';
import type { LogWriter } from '../log';
import { usualFlags } from './flag-names';
import { OpenFolder } from './open-folder';
import { ProtocolLog } from './protocol-log';
import type { Traffic } from './reading-session';
import { isRefusal, ServerRefusal } from './server-refusal';
import { tlsOptions } from './server-trust';
import { unconfirmed } from './unconfirmed';

const LONGEST_CONNECT = 20_000;
const LONGEST_SILENCE = 60_000;
const BETWEEN_LOOKS = 5000;
/** By then a server that has said anything has greeted. */
const LONGEST_GREETING = 5000;
/** For a server to show that it is still there. */
export const LONGEST_PROOF = 10_000;
/** Routers forget connections that say nothing for longer. */
const LONGEST_IDLE = 9 * 60_000;
/**
 * Of a line or a text, in bytes. The engine asks for no more at once; the library would take a
 * gigabyte from a server that goes on and on.
 */
const LONGEST_ANSWER = 20_000_000;

/** Stands in no name: on some servers no folder lies in another. */
const NO_LEVELS = '\0';

export interface SessionOptions {
  readonly log: LogWriter;
  /** Names the connection in the log. */
  readonly name: string;
  readonly verbose: boolean;
  /** The server tells of a change in the folder that is open. Our own changes count too. */
  readonly onChange?: (path: string) => void;
}

export type FolderStatus = Pick<
  StatusObject,
  'messages' | 'uidNext' | 'uidValidity' | 'highestModseq' | 'unseen'
>;

export interface ListedFolder {
  /** In modified UTF-7, whatever form the server lists. */
  readonly path: string;
  readonly delimiter: string;
  readonly flags: ReadonlySet<string>;
  /** Such as "\Sent"; with where the knowledge comes from. */
  readonly specialUse?: string;
  readonly specialUseSource?: 'user' | 'extension' | 'name';
  readonly status?: FolderStatus;
  /** Many mail programs show no others. */
  readonly isSubscribed?: boolean;
}

/**
 * One login at the IMAP server. The library answers a refused command with `false` and no error;
 * everything here throws instead: a `ServerRefusal` when the server said no, any other error when
 * the connection is gone. Folder paths are in modified UTF-7, as in the database.
 */
export class ImapSession {
  private lastUnderWay = 0;

  private constructor(
    private readonly client: ImapFlow,
    private readonly protocol: ProtocolLog,
  ) {}

  static async open(login: ServerLogin, options: SessionOptions): Promise<ImapSession> {
    if (!login.host) throw new KeyedError('ErrorNoValidServerFound', 'No IMAP server is set');
    const protocol = new ProtocolLog(options.log, options.name, options.verbose);
    const client = new ImapFlow(clientOptions(login, protocol));
    // The loss of the connection reaches whoever waits for an answer; without a listener it would
    // end the process as well.
    client.on('error', () => undefined);
    const { onChange } = options;
    if (onChange) {
      const tell = ({ path }: { readonly path: string }) => onChange(imapUtf7.encode(path));
      client.on('exists', tell).on('flags', tell);
      // What was removed earlier is told again in answer to each question for changes.
      client.on('expunge', event => {
        if (!event.earlier) tell(event);
      });
    }
    await connect(client);
    return new ImapSession(client, protocol);
  }

  /** Not any more once the server has said goodbye, as it does when an open folder gets another name. */
  get isOpen(): boolean {
    const { usable, isClosed, state, states } = this.client;
    return usable && !isClosed && state !== states.LOGOUT;
  }

  whenClosed(listener: () => void): void {
    if (this.client.isClosed) listener();
    else this.client.once('close', listener);
  }

  offers(
    capability: 'MOVE' | 'UIDPLUS' | 'CONDSTORE' | 'QRESYNC' | 'IDLE' | 'X-GM-EXT-1',
  ): boolean {
    if (capability === 'CONDSTORE' || capability === 'QRESYNC') {
      return this.client.enabled.has(capability);
    }
    return this.client.capabilities.has(capability);
  }

  /** What a new top-level folder's name has to begin with, such as "INBOX."; often nothing. */
  get namespace(): { readonly prefix: string; readonly delimiter: string } {
    const { namespace } = this.client;
    return { prefix: namespace?.prefix ?? '', delimiter: namespace?.delimiter || '/' };
  }

  async list(withStatus: boolean): Promise<ListedFolder[]> {
    const listed = await this.client.list(
      withStatus
        ? {
            statusQuery: { messages: true, uidNext: true, uidValidity: true, highestModseq: true },
          }
        : undefined,
    );
    return listed.map(asListedFolder).filter(({ flags }) => !flags.has('\\NonExistent'));
  }

  async status(path: string): Promise<FolderStatus> {
    const status = await this.client.status(imapUtf7.decode(path), {
      messages: true,
      uidNext: true,
      uidValidity: true,
      highestModseq: true,
    });
    return status || this.refused(`STATUS ${path}`);
  }

  /** Opens the folder and keeps others out of this session until `work` is done. */
  async inFolder<T>(path: string, work: (folder: OpenFolder) => Promise<T>): Promise<T> {
    let lock;
    try {
      lock = await this.client.getMailboxLock(imapUtf7.decode(path));
    } catch (error) {
      if (isRefusal(error)) this.refused(`SELECT ${path}`);
      throw error;
    }
    try {
      return await work(await OpenFolder.selected(this.client, path, what => this.refused(what)));
    } finally {
      lock.release();
    }
  }

  /** The UID that the message got, when the server tells. */
  async append(
    path: string,
    message: Buffer,
    flags: readonly string[],
    arrivedAt?: Date,
  ): Promise<{ readonly uid?: number }> {
    const timer = setInterval(this.stayAwake, BETWEEN_LOOKS);
    try {
      const added = await this.client.append(imapUtf7.decode(path), message, [...flags], arrivedAt);
      return added || this.refused(`APPEND ${path}`);
    } catch (error) {
      if (isRefusal(error)) this.refused(`APPEND ${path}`);
      throw error;
    } finally {
      clearInterval(timer);
    }
  }

  async createFolder(path: string): Promise<void> {
    await this.asking(`CREATE ${path}`, () => this.client.mailboxCreate(imapUtf7.decode(path)));
    await this.client.mailboxSubscribe(imapUtf7.decode(path));
  }

  /** The folders below it go with it, and no subscription does. */
  async renameFolder(from: string, to: string): Promise<void> {
    await this.asking(`RENAME ${from}`, () =>
      this.client.mailboxRename(imapUtf7.decode(from), imapUtf7.decode(to)),
    );
  }

  /** Many mail programs show only the folders that are subscribed to, and servers rename no more. */
  async moveSubscription(from: string, to: string): Promise<void> {
    await this.client.mailboxUnsubscribe(imapUtf7.decode(from));
    await this.client.mailboxSubscribe(imapUtf7.decode(to));
  }

  async deleteFolder(path: string): Promise<void> {
    await this.asking(`DELETE ${path}`, () => this.client.mailboxDelete(imapUtf7.decode(path)));
    await this.client.mailboxUnsubscribe(imapUtf7.decode(path));
  }

  /**
   * Stays in a folder, where the server tells of changes as they happen, until the next command of
   * this session. `onOpen` hears where the folder stands: what happened while the session was
   * elsewhere is told by nothing else.
   */
  async watch(path: string, onOpen: (folder: OpenFolder) => void): Promise<void> {
    await this.inFolder(path, async folder => onOpen(folder));
    await this.client.idle({ whenFree: true });
  }

  /** Fails when the server does not answer in time: after sleep a connection dies unnoticed. */
  async proveAlive(): Promise<void> {
    const timer = setTimeout(() => this.client.close(), LONGEST_PROOF);
    try {
      await this.client.noop();
      if (!this.isOpen) throw new Error('The connection was lost');
    } finally {
      clearTimeout(timer);
    }
  }

  async traffic(): Promise<Traffic> {
    // By what the library has sent itself, a message is gone long before it has left.
    const underWay = this.socket ? await unconfirmed(this.socket) : 0;
    return { received: this.client.stats().received, underWay };
  }

  close(): void {
    this.client.close();
  }

  /** The library's types leave it out. */
  private get socket(): Socket | undefined {
    return (this.client as unknown as { readonly socket?: Socket }).socket;
  }

  /** To the socket it is silence when the system has the last megabytes, and brings them there for a minute. */
  private readonly stayAwake = async (): Promise<void> => {
    const { underWay } = await this.traffic();
    if (underWay > 0 && underWay !== this.lastUnderWay) this.socket?.setTimeout(LONGEST_SILENCE);
    this.lastUnderWay = underWay;
  };

  private async asking<T>(what: string, command: () => Promise<T>): Promise<T> {
    try {
      return await command();
    } catch (error) {
      if (isRefusal(error)) this.refused(what);
      throw error;
    }
  }

  private refused(what: string): never {
    if (!this.isOpen) throw new Error(`${what} - the connection was lost`);
    const { text, code } = this.protocol.lastRefusal;
    throw new ServerRefusal(what, text, code);
  }
}

/** Some other server's greeting says nothing to the library: it would go on waiting for its own. */
async function connect(client: ImapFlow): Promise<void> {
  let isOtherServer = false;
  const timer = setTimeout(() => {
    isOtherServer = client.stats().received > 0 && client.greeting === undefined;
    if (isOtherServer) client.close();
  }, LONGEST_GREETING);
  try {
    await client.connect();
    await countChanges(client);
  } catch (error) {
    if (!isOtherServer) throw error;
    throw new KeyedError('ErrorParse', 'The server does not speak IMAP', { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Before any folder is open: later the library passes over it without a word, and all messages would have to be
 * compared at each look. It would switch on names in UTF-8, too, by which some servers let in what makes them
 * hang up on every other mail program: a folder named with an emoji.
 */
async function countChanges(client: ImapFlow): Promise<void> {
  type WithCommands = { run(command: 'ENABLE', extensions: readonly string[]): Promise<unknown> };
  await (client as unknown as WithCommands).run('ENABLE', ['CONDSTORE', 'QRESYNC']);
}

function clientOptions(login: ServerLogin, protocol: ProtocolLog): ImapFlowOptions {
  return {
    host: login.host,
    port: login.port,
    secure: login.security === 'tls',
    // Left open, the library would go on in clear when the server does not offer the upgrade.
    ...(login.security === 'tls' ? {} : { doSTARTTLS: login.security === 'starttls' }),
    tls: tlsOptions(login),
    auth: { user: login.username, pass: login.password },
    clientInfo: { name: 'Quenby' },
    logger: protocol,
    disableAutoEnable: true,
    disableAutoIdle: true,
    maxIdleTime: LONGEST_IDLE,
    connectionTimeout: LONGEST_CONNECT,
    greetingTimeout: LONGEST_CONNECT,
    socketTimeout: LONGEST_SILENCE,
    maxLineLength: LONGEST_ANSWER,
    maxLiteralSize: LONGEST_ANSWER,
    // A text comes with the pictures in it.
    maxResponseSize: 2 * LONGEST_ANSWER,
  };
}

function asListedFolder(folder: ListResponse): ListedFolder {
  return {
    path: imapUtf7.encode(folder.path),
    delimiter: folder.delimiter || NO_LEVELS,
    flags: usualFlags(folder.flags),
    isSubscribed: folder.subscribed,
    ...(folder.specialUse && { specialUse: folder.specialUse }),
    ...(folder.specialUseSource && { specialUseSource: folder.specialUseSource }),
    ...(folder.status && { status: folder.status }),
  };
}
