import { readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { SMTPServer, type SMTPServerOptions, type SMTPServerSession } from 'smtp-server';
import { Network } from './network';

/** A message that the server has taken in, whoever it was for. */
export interface ReceivedMail {
  readonly from: string;
  /** The recipients that were accepted. */
  readonly to: readonly string[];
  readonly message: Buffer;
  /** The login name; empty for what the server has forwarded. */
  readonly user: string;
  readonly secure: boolean;
}

export interface Refusal {
  /** The step that is refused. "message" is the final answer, after all data has arrived. */
  readonly at: 'login' | 'sender' | 'recipient' | 'message';
  /** Only for this address; "login" compares the user name. */
  readonly address?: string;
  /** 4xx: try again later. 5xx: never. */
  readonly code: number;
  readonly text?: string;
  /** How often it applies; otherwise always. */
  readonly times?: number;
}

export interface SmtpOptions extends Omit<SMTPServerOptions, 'secure'> {
  /** False: no TLS port and no STARTTLS. */
  readonly tls?: boolean;
}

interface Surroundings {
  readonly certificate: string;
  readonly key: string;
  /** Incoming mail shares its line with what is sent. */
  readonly line: Network;
  accepts(user: string, password: string | null): boolean;
  deliver(mail: ReceivedMail): void;
}

const sameAddress = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

/** The sending half of the test mail server. */
export class SmtpService {
  port = 0;
  tlsPort = 0;
  /** Where the IMAP server forwards mail to, without a login. */
  forwardAddress = '';
  readonly network: Network;
  readonly received: ReceivedMail[] = [];
  /**
   * Called when a message has been delivered but its sender does not know yet: the place to cut the
   * connection, kill the sender, or keep it waiting.
   */
  beforeAnswer: ((mail: ReceivedMail) => void | Promise<void>) | undefined;

  private readonly refusals: Array<Refusal & { left: number }> = [];
  private readonly closers: Array<() => Promise<void>> = [];

  constructor(
    readonly host: string,
    private readonly around: Surroundings,
  ) {
    this.network = new Network(around.line);
  }

  async start({ tls = true, ...options }: SmtpOptions): Promise<void> {
    this.port = await this.open({ ...options, ...(tls ? {} : { disabledCommands: ['STARTTLS'] }) });
    if (tls) this.tlsPort = await this.open({ ...options, secure: true });
    const port = await this.open({ authOptional: true, disabledCommands: ['STARTTLS'] });
    this.forwardAddress = `${this.host}:${port}`;
  }

  /** Answers matching steps with an error from now on. Returns the way back. */
  refuse(refusal: Refusal): () => void {
    const entry = { ...refusal, left: refusal.times ?? Infinity };
    this.refusals.push(entry);
    return () => void (entry.left = 0);
  }

  async stop(): Promise<void> {
    await Promise.all(this.closers.map(close => close()));
  }

  private async open(options: SMTPServerOptions): Promise<number> {
    const server = new SMTPServer({
      name: 'mail.example.org',
      cert: readFileSync(this.around.certificate),
      key: readFileSync(this.around.key),
      allowInsecureAuth: true,
      disableReverseLookup: true,
      closeTimeout: 100,
      onAuth: ({ username = '', password = '' }, _session, done) => {
        const refused = this.refusalOf('login', username);
        if (refused) return done(refused);
        if (!this.around.accepts(username, password)) {
          return done(answer(535, '5.7.8 Username and password not accepted'));
        }
        done(null, { user: username });
      },
      onMailFrom: ({ address }, _session, done) => done(this.refusalOf('sender', address)),
      onRcptTo: ({ address }, { hostNameAppearsAs: name }, done) => {
        // Many servers want to know who is there, and say so only now.
        const isUnnamed = !name || !/[.[]/.test(name);
        const refused = isUnnamed && answer(504, '5.5.2 Need a fully-qualified hostname');
        done(refused || this.refusalOf('recipient', address));
      },
      onData: (stream, session, done) => {
        buffer(stream)
          .then(message => this.take(message, session))
          .then(() => done(), done);
      },
      ...options,
    });
    server.on('error', () => {}); // a client that vanished; the tests see it from their own side
    await new Promise<void>(resolve => void server.listen(0, '127.0.0.1', resolve));
    const { port } = server.server.address() as AddressInfo;
    const way = await this.network.lead(() => ({ host: '127.0.0.1', port }), { host: this.host });
    this.closers.push(async () => {
      await way.close();
      await new Promise<void>(resolve => server.close(resolve));
    });
    return way.port;
  }

  private async take(message: Buffer, session: SMTPServerSession): Promise<void> {
    const { mailFrom, rcptTo } = session.envelope;
    const mail: ReceivedMail = {
      from: mailFrom ? mailFrom.address : '',
      to: rcptTo.map(({ address }) => address),
      message,
      user: session.user ?? '',
      secure: session.secure,
    };
    const refused = this.refusalOf('message', mail.from);
    if (refused) throw refused;
    this.received.push(mail);
    this.around.deliver(mail);
    await this.beforeAnswer?.(mail);
  }

  private refusalOf(at: Refusal['at'], address: string): Error | null {
    const refusal = this.refusals.find(
      entry =>
        entry.at === at &&
        entry.left > 0 &&
        (entry.address === undefined || sameAddress(entry.address, address)),
    );
    if (!refusal) return null;
    refusal.left -= 1;
    return answer(refusal.code, refusal.text ?? 'Refused by the test');
  }
}

const answer = (responseCode: number, text: string) =>
  Object.assign(new Error(text), { responseCode });
