/*
 * Opens connections to a mailbox's own IMAP, SMTP and filter servers and signs in there. Each way
 * in connects, reads the greeting, changes to TLS where that is due, and sends the login; only
 * then does the caller get the socket, and has to end it. If a step fails after connecting, the
 * socket is destroyed here and the error goes on. Refused IMAP and SMTP logins carry fields by
 * which callers can tell a wrong password from other trouble.
 */
import type { X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { connect } from 'node:net';
import { connect as connectTls } from 'node:tls';
import type { ServerLogin } from '../../engine/account';
import { secureOptions } from '../../engine/connection/server-trust';
import { OWN_NAME } from '../../engine/sending/smtp-options';
import { serverLogin } from '../mailboxes/engine-account';
import type { Service } from '../service';
import { BrokenTalk, LineSocket } from './line-socket';

/** The mailbox's own servers, with its own password. */
export function upstreamOf({ mailboxes }: Service, mailboxId: string, service: 'imap' | 'smtp') {
  // The mailbox has to exist: callers look it up or sign in for it first.
  const mailbox = mailboxes.get(mailboxId)!;
  return serverLogin({ ...mailbox, settings: mailboxes.settingsOf(mailboxId) }, service);
}

async function open(login: ServerLogin): Promise<LineSocket> {
  const { host, port } = login;
  const isSecure = login.security === 'tls';
  // With STARTTLS the socket begins in plain text, and the greeting that follows has to secure it.
  const socket = isSecure ? connectTls({ port, ...secureOptions(login) }) : connect({ host, port });
  const upstream = new LineSocket(socket);
  // A certificate that fails its check shows as an error event, which rejects this wait just as a
  // refused connection does.
  await once(socket, isSecure ? 'secureConnect' : 'connect', {
    signal: AbortSignal.timeout(20_000),
  });
  return upstream;
}

/** What the server shows to whoever comes. Nobody signs in there. */
export async function certificateOf(
  login: ServerLogin,
  service: 'imap' | 'smtp',
): Promise<X509Certificate | undefined> {
  // Only this copy accepts whatever certificate comes. The greetings below send neither username
  // nor password.
  const anybody = { ...login, allowsUnprovenCertificate: true, trustedCertificate: undefined };
  const upstream = await open(anybody);
  try {
    // With STARTTLS there is no certificate before the greeting is through.
    await (service === 'imap' ? greetImap(upstream, anybody) : greetSmtp(upstream, anybody));
    return upstream.certificate;
  } finally {
    upstream.destroy();
  }
}

async function greetImap(upstream: LineSocket, login: ServerLogin): Promise<void> {
  await upstream.line();
  if (login.security !== 'starttls') return;
  upstream.write('g1 STARTTLS\r\n');
  await imapAnswer(upstream, 'g1');
  await upstream.secure(login);
}

/** Signs in to an IMAP server. Gives its capabilities too. */
export async function openImap(
  login: ServerLogin,
): Promise<{ upstream: LineSocket; capabilities: string }> {
  const upstream = await open(login);
  try {
    await greetImap(upstream, login);
    // As literals, in which every character may stand.
    upstream.write(`g2 LOGIN {${Buffer.byteLength(login.username)}}\r\n`);
    // The server has to ask for the announced bytes before they may follow. Bytes are counted, not
    // characters: "jörg" is announced as {5}. The line with the username also announces the
    // password, hence the second wait.
    await imapAnswer(upstream, '+');
    upstream.write(`${login.username} {${Buffer.byteLength(login.password)}}\r\n`);
    await imapAnswer(upstream, '+');
    upstream.write(`${login.password}\r\n`);
    await imapAnswer(upstream, 'g2');
    upstream.write('g3 CAPABILITY\r\n');
    const lines = await imapAnswer(upstream, 'g3');
    // Asked after the login, because a server may offer more then. If it lists nothing, the plain
    // protocol is assumed.
    const [, capabilities = 'IMAP4rev1'] = /^\* CAPABILITY (.+)$/im.exec(lines.join('\n')) ?? [];
    return { upstream, capabilities };
  } catch (error) {
    upstream.destroy();
    throw error;
  }
}

/** All lines up to the one with the tag, which has to be good news. */
async function imapAnswer(upstream: LineSocket, tag: string): Promise<string[]> {
  const lines: string[] = [];
  for (;;) {
    const line = await upstream.line();
    lines.push(line);
    if (tag === '+' && line.startsWith('+')) return lines;
    const [first, status] = line.split(' ');
    if (first === tag && status?.toUpperCase() === 'OK') return lines;
    // Untagged lines are collected. All else is a refusal, also a tagged NO that comes where "+"
    // was expected.
    if (first !== '*') throw new RefusedLogin(line);
  }
}

/** With what the engine's own connections tell of such an answer, so that both judge it in the same way. */
class RefusedLogin extends BrokenTalk {
  readonly authenticationFailed: boolean;
  readonly serverResponseCode: string | undefined;
  readonly responseText: string;

  constructor(line: string) {
    super('The mail server has refused the login');
    // "g2 NO [AUTHENTICATIONFAILED] Invalid credentials" gives the status NO, the code
    // AUTHENTICATIONFAILED and the text after it. A code with arguments is cut at its first space.
    // BAD does not count as a failed login.
    const [, status, code, text = ''] =
      /^\S+ (\S+) (?:\[([^\] ]+)[^\]]*\] ?)?(.*)$/.exec(line) ?? [];
    this.authenticationFailed = status?.toUpperCase() === 'NO';
    this.serverResponseCode = code?.toUpperCase();
    this.responseText = text;
  }
}

/** Gives what the server offers. */
async function greetSmtp(upstream: LineSocket, login: ServerLogin): Promise<string> {
  await smtpAnswer(upstream);
  const greet = async () => {
    upstream.write(`EHLO ${OWN_NAME}\r\n`);
    return (await smtpAnswer(upstream)).join('\n');
  };
  const offers = await greet();
  if (login.security !== 'starttls') return offers;
  upstream.write('STARTTLS\r\n');
  await smtpAnswer(upstream);
  await upstream.secure(login);
  // What was offered before TLS no longer holds, and many servers offer AUTH only now.
  return greet();
}

/** Signs in to an SMTP server. */
export async function openSmtp(login: ServerLogin): Promise<LineSocket> {
  const upstream = await open(login);
  try {
    const offers = await greetSmtp(upstream, login);
    const base64 = (text: string) => Buffer.from(text).toString('base64');
    if (/^250[ -]AUTH\b.*\bPLAIN\b/im.test(offers)) {
      // The part before the first NUL is empty: nobody else is to be acted for.
      upstream.write(`AUTH PLAIN ${base64(`\0${login.username}\0${login.password}`)}\r\n`);
      await smtpAnswer(upstream, RefusedSmtpLogin);
    } else if (/^250[ -]AUTH\b.*\bLOGIN\b/im.test(offers)) {
      // Each text waits for its answer; the 334 questions pass because they begin with 3. A server
      // that offers neither way is used without a login.
      for (const text of ['AUTH LOGIN', base64(login.username), base64(login.password)]) {
        upstream.write(`${text}\r\n`);
        await smtpAnswer(upstream, RefusedSmtpLogin);
      }
    }
    return upstream;
  } catch (error) {
    upstream.destroy();
    throw error;
  }
}

class RefusedStep extends BrokenTalk {
  constructor(readonly lines: readonly string[]) {
    super('The mail server has refused');
  }
}

/** Also when it only does so for the moment. */
export class RefusedSmtpLogin extends RefusedStep {
  /**
   * "535" is final, while "454" is only for the moment. The lines are already there, since the
   * parent's constructor runs before these fields are set.
   */
  readonly authenticationFailed = this.lines[0]!.startsWith('5');
  readonly responseText = this.lines.join(' ');
}

async function smtpAnswer(upstream: LineSocket, Refused = RefusedStep): Promise<string[]> {
  const lines: string[] = [];
  // A hyphen after the code means that more follows: "250-SIZE" goes on, "250 AUTH PLAIN" is the
  // last. The first line decides for all.
  do lines.push(await upstream.line());
  while (lines.at(-1)![3] === '-');
  if (!/^[23]/.test(lines[0]!)) throw new Refused(lines);
  return lines;
}

const SIEVE_PORT = 4190;

/** Signs in where a mail server takes filters: beside its IMAP, and always with TLS. */
export async function openSieve(login: ServerLogin): Promise<LineSocket> {
  // Makes open connect in plain text at the filter port, whatever the IMAP login says. TLS then
  // follows with the unchanged login.
  const upstream = await open({ ...login, port: SIEVE_PORT, security: 'starttls' });
  try {
    await sieveAnswer(upstream);
    upstream.write('STARTTLS\r\n');
    await sieveAnswer(upstream);
    await upstream.secure(login);
    // The server lists its capabilities again after the handshake. Left unread, their OK would
    // pass for the answer to the login.
    await sieveAnswer(upstream);
    const message = Buffer.from(`\0${login.username}\0${login.password}`).toString('base64');
    upstream.write(`AUTHENTICATE "PLAIN" "${message}"\r\n`);
    await sieveAnswer(upstream);
    return upstream;
  } catch (error) {
    upstream.destroy();
    throw error;
  }
}

async function sieveAnswer(upstream: LineSocket): Promise<void> {
  for (;;) {
    const line = await upstream.line();
    if (/^OK\b/i.test(line)) return;
    // Quoted lines are capabilities and are skipped. NO, BYE and anything else end the attempt.
    if (!line.startsWith('"')) throw new BrokenTalk('The mail server has refused the login');
  }
}
