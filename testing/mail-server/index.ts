import { mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { defaultAccounts, type TestAccount } from './account';
import { makeCertificate } from './certificate';
import { Dovecot, freeAddress } from './dovecot';
import { imapPort, imapTlsPort, sievePort, type ImapOptions } from './dovecot-config';
import { Gmail } from './gmail/gmail';
import type { GmailOptions } from './gmail/gmail-mailbox';
import { Maildir, type StoredAs } from './maildir';
import { Network, type Rewriting } from './network';
import { PoorAnswers } from './poor-answers';
import { PoorSearch } from './poor-search';
import { giveTo, serverUser } from './server-user';
import { WithoutLabels } from './without-labels';
import { SmtpService, type ReceivedMail, type SmtpOptions } from './smtp';

export type {
  Gmail,
  TestAccount,
  ImapOptions,
  Maildir,
  Network,
  ReceivedMail,
  SmtpOptions,
  StoredAs,
};
export type { MessageFlag } from './maildir';
export type { Refusal } from './smtp';

/** Mail programs look for the filters there and nowhere else. */
const SIEVE_PORT = 4190;

export interface MailServerOptions {
  /** Otherwise ann@example.org and ben@example.org. */
  readonly accounts?: readonly TestAccount[];
  readonly imap?: ImapOptions;
  readonly smtp?: SmtpOptions;
  /** Plays Gmail in place of a server whose folders hold their own messages. Only `smtp` counts beside it. */
  readonly gmail?: GmailOptions;
  /** Where the server puts a copy of what an account sends, as some do. Otherwise nowhere. */
  readonly sentCopiesIn?: string;
}

export interface MailServer {
  readonly accounts: readonly TestAccount[];
  readonly imap: {
    /** The certificate names it. Here the server's filters can be managed too, on their usual port. */
    readonly host: string;
    readonly port: number;
    readonly tlsPort: number;
    readonly network: Network;
  };
  readonly smtp: SmtpService;
  /** Where the mail lies when the server plays Gmail; it has no `mailbox` then. */
  readonly gmail?: Gmail;
  /** File with the self-made certificate; clients that check certificates must be told to trust it. */
  readonly certificateFile: string;
  /** What was sent through the SMTP server. */
  readonly received: readonly ReceivedMail[];
  /** Puts a message into a folder, the inbox if none is named. */
  deliver(email: string, message: string | Uint8Array, folder?: string, as?: StoredAs): void;
  /** Lets a message come in from outside, so that the account's filters on the server sort it. */
  receive(email: string, message: string | Uint8Array): Promise<void>;
  mailbox(email: string): Maildir;
  /** Resolves when the old password no longer works. */
  changePassword(email: string, password: string): Promise<void>;
  /** Ends the IMAP server and starts it again on the same ports, with changes if any are given. */
  restart(changes?: ImapOptions): Promise<void>;
  /** Ends everything and leaves no file. The same happens when this process dies. */
  stop(): Promise<void>;
}

/** A real IMAP server, Debian's Dovecot, and an SMTP server that delivers into its mailboxes. */
export async function startMailServer(options: MailServerOptions = {}): Promise<MailServer> {
  if (options.gmail) return startGmail(options, options.gmail);
  const user = serverUser();
  const folder = await mkdtemp(join(tmpdir(), 'quenby-mail-'));
  const host = freeAddress();
  const { certificate, key } = makeCertificate(folder, [host]);
  const passwords = new Map((options.accounts ?? defaultAccounts).map(a => [a.email, a.password]));
  const usersFile = join(folder, 'users');
  let usersVersion = Math.floor(Date.now() / 1000) - 100_000;
  const writeUsers = async () => {
    const lines = [...passwords].map(
      ([email, password]) =>
        `${email.toLowerCase()}:{PLAIN.b64}${Buffer.from(password).toString('base64')}\n`,
    );
    await writeFile(usersFile, lines.join(''));
    // Dovecot tells versions apart by whole seconds.
    await utimes(usersFile, usersVersion, usersVersion++);
    giveTo(user, usersFile);
  };
  await writeUsers();
  giveTo(user, folder, certificate, key);

  let imapOptions = options.imap ?? {};
  const mailboxes = new Map<string, Maildir>();
  const mailbox = (email: string): Maildir => {
    const name = email.toLowerCase();
    const known = mailboxes.get(name);
    if (known) return known;
    const made = new Maildir(join(folder, 'mail', name), user, imapOptions);
    mailboxes.set(name, made);
    return made;
  };
  const passwordOf = (email: string) =>
    [...passwords].find(([name]) => name.toLowerCase() === email.toLowerCase())?.[1];

  const network = new Network();
  const smtp = new SmtpService(host, {
    certificate,
    key,
    line: network,
    accepts: (name, password) => passwordOf(name) === password,
    deliver(mail) {
      if (options.sentCopiesIn && mail.user)
        mailbox(mail.user).write(options.sentCopiesIn, mail.message, { flags: ['\\Seen'] });
      const arrived = Buffer.concat([Buffer.from(`Return-Path: <${mail.from}>\r\n`), mail.message]);
      for (const recipient of mail.to) {
        if (passwordOf(recipient) !== undefined) mailbox(recipient).write('INBOX', arrived);
      }
    },
  });
  const dovecot = new Dovecot(folder, user, smtp);
  const closers = [() => smtp.stop(), () => dovecot.stop()];
  const stop = async () => {
    await Promise.all(closers.map(close => close()));
    await rm(folder, { recursive: true, force: true });
  };

  try {
    await smtp.start(options.smtp ?? {});
    await dovecot.start(imapOptions);
    const lead = (to: number, port?: number, rewriting?: () => Rewriting) =>
      network.lead(() => ({ host: dovecot.host, port: to }), { host, port }, rewriting);
    const plain = await lead(imapPort, undefined, () => ({
      ...(imapOptions.hasLabels && { commands: new WithoutLabels() }),
      ...(imapOptions.findsMessageIds && {
        commands: new PoorSearch(imapOptions.findsMessageIds),
      }),
      ...(imapOptions.isPoor && { answers: new PoorAnswers() }),
    }));
    const tls = await lead(imapTlsPort);
    const sieve = await lead(sievePort, SIEVE_PORT);
    closers.unshift(plain.close, tls.close, sieve.close);
    return {
      accounts: options.accounts ?? defaultAccounts,
      imap: { host, port: plain.port, tlsPort: tls.port, network },
      smtp,
      certificateFile: certificate,
      received: smtp.received,
      mailbox,
      receive: (email, message) => dovecot.receive(email, message),
      deliver: (email, message, into = 'INBOX', as) => mailbox(email).write(into, message, as),
      async changePassword(email, password) {
        passwords.set(email, password);
        await writeUsers();
        // Dovecot looks at the file once a second at most.
        await new Promise(resolve => setTimeout(resolve, 1050 - (Date.now() % 1000)));
      },
      async restart(changes) {
        imapOptions = { ...imapOptions, ...changes };
        mailboxes.clear();
        network.cut();
        await dovecot.stop('restart');
        await dovecot.start(imapOptions);
      },
      stop,
    };
  } catch (error) {
    await stop();
    throw error;
  }
}

async function startGmail(options: MailServerOptions, settings: GmailOptions): Promise<MailServer> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-gmail-'));
  const host = freeAddress();
  const { certificate, key } = makeCertificate(folder, [host]);
  const accounts = options.accounts ?? defaultAccounts;
  const accountOf = (address: string) =>
    accounts.find(({ email }) => email.toLowerCase() === address.toLowerCase());
  const accepts = (user: string, password: string | null) => accountOf(user)?.password === password;
  const gmail = new Gmail(settings, accepts);
  const network = new Network();
  const smtp = new SmtpService(host, {
    certificate,
    key,
    line: network,
    accepts,
    deliver({ user, to, message }) {
      if (user) gmail.keepSent(user, message);
      for (const recipient of to) {
        if (accountOf(recipient)) gmail.mailbox(recipient).add(message, ['INBOX'], { isNew: true });
      }
    },
  });
  await Promise.all([gmail.start(host), smtp.start(options.smtp ?? {})]);
  const imap = await network.lead(() => ({ host, port: gmail.port }), { host });
  const isMissing = () => {
    throw new Error('The test mail server does not do that when it plays Gmail.');
  };
  return {
    accounts,
    imap: { host, port: imap.port, tlsPort: 0, network },
    smtp,
    gmail,
    certificateFile: certificate,
    received: smtp.received,
    deliver: (email, message, into = 'INBOX', as) =>
      void gmail.mailbox(email).add(Buffer.from(message), [into], as),
    mailbox: isMissing,
    receive: isMissing,
    changePassword: isMissing,
    restart: isMissing,
    async stop() {
      await imap.close();
      await Promise.all([smtp.stop(), gmail.stop()]);
      await rm(folder, { recursive: true, force: true });
    },
  };
}
