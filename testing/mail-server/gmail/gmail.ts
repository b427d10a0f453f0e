import { createServer, type AddressInfo, type Server } from 'node:net';
import { GmailMailbox, type GmailOptions } from './gmail-mailbox';
import { GmailSession } from './gmail-session';
import { rawHeader } from './message-parts';

/** More than so many logins of one person at a time are turned away. */
const MOST_CONNECTIONS = 15;

/**
 * Gmail's IMAP, made from what is publicly told of it: one message lies in several folders, which are its
 * labels. No other server has that.
 */
export class Gmail {
  port = 0;
  /** Commands that are refused from now on, since the person has asked for too much. */
  throttled: RegExp | undefined;
  /** How it says so. */
  refusal = 'NO [OVERQUOTA] Account exceeded command or bandwidth limits.';
  refusals = 0;
  private readonly mailboxes = new Map<string, GmailMailbox>();
  private readonly connections = new Map<string, number>();
  private readonly server: Server;

  constructor(
    private readonly options: GmailOptions,
    private readonly accepts: (user: string, password: string) => boolean,
  ) {
    this.server = createServer(socket => {
      let user = '';
      socket.on('error', () => {}); // a client that vanished; the tests see it from their own side
      socket.on('close', () => this.count(user, -1));
      new GmailSession(socket, {
        refusalOf: command => {
          if (!this.throttled?.test(command)) return undefined;
          this.refusals++;
          return this.refusal;
        },
        logIn: (name, password) => {
          if (!this.accepts(name, password)) return undefined;
          if (this.connectionsOf(name) === MOST_CONNECTIONS) return 'too many';
          user = name.toLowerCase();
          this.count(user, 1);
          return this.mailbox(name);
        },
      });
    });
  }

  async start(host: string): Promise<void> {
    await new Promise<void>(resolve => void this.server.listen(0, host, resolve));
    this.port = (this.server.address() as AddressInfo).port;
  }

  stop(): Promise<void> {
    return new Promise(resolve => void this.server.close(() => resolve()));
  }

  mailbox(email: string): GmailMailbox {
    const name = email.toLowerCase();
    const known = this.mailboxes.get(name) ?? new GmailMailbox(this.options);
    this.mailboxes.set(name, known);
    return known;
  }

  connectionsOf(email: string): number {
    return this.connections.get(email.toLowerCase()) ?? 0;
  }

  /** What leaves by SMTP lies among sent mail by itself. */
  keepSent(email: string, message: Buffer): void {
    const mailbox = this.mailbox(email);
    if (rawHeader(message, 'Message-ID')) {
      mailbox.add(message, [mailbox.names.sent], { flags: ['\\Seen'], isNew: true });
    }
  }

  private count(user: string, change: number): void {
    this.connections.set(user, (this.connections.get(user) ?? 0) + change);
  }
}
