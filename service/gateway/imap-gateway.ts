/*
 * Speaks just enough IMAP for a computer to sign in with its device password, then joins its
 * socket to a connection to the mail server. The loop reads one command at a time; a sign-in
 * yields a login, the login a device, and the device names the mailbox whose upstream is fetched.
 * A failed try keeps the loop going, so the client can try again on the same connection. When the
 * talk breaks off, the error leaves serveImap for its caller.
 */
import {
  AWAY_BEHIND_SERVICE,
  REFUSED_BEHIND_SERVICE,
  refusesCertificate,
  UNPROVEN_BEHIND_SERVICE,
} from '../../engine/error-keys';
import type { Service } from '../service';
import type { DeviceLogins, Login } from './device-logins';
import { BrokenTalk, type LineSocket } from './line-socket';
import { isRefusal } from './upstream-logins';

const CAPABILITIES = 'IMAP4rev1 SASL-IR AUTH=PLAIN ID';

/** Lets a computer in with its own password, and then passes on what it and the mail server say. */
export async function serveImap(
  service: Service,
  logins: DeviceLogins,
  client: LineSocket,
): Promise<void> {
  client.write(`* OK [CAPABILITY ${CAPABILITIES}] Quenby is ready\r\n`);
  for (;;) {
    const [tag = '', name = '', ...words] = await readCommand(client);
    const answer = (text: string) => client.write(`${tag} ${text}\r\n`);
    let login: Login | undefined;
    switch (name.toUpperCase()) {
      case 'CAPABILITY':
        client.write(`* CAPABILITY ${CAPABILITIES}\r\n`);
        answer('OK Done');
        continue;
      case 'ID':
        client.write('* ID ("name" "Quenby")\r\n');
        answer('OK Done');
        continue;
      case 'NOOP':
        answer('OK Done');
        continue;
      case 'LOGOUT':
        client.end(`* BYE Until later\r\n${tag} OK Done\r\n`);
        return;
      case 'LOGIN':
        login = { username: words[0] ?? '', password: words[1] ?? '' };
        break;
      case 'AUTHENTICATE':
        login = await readPlain(client, words);
        break;
    }
    if (!login) {
      answer('BAD Please sign in first');
      continue;
    }
    const device = await logins.signIn(login);
    if (!device) {
      answer('NO [AUTHENTICATIONFAILED] The address or the password is not right');
      continue;
    }
    try {
      const { upstream, capabilities } = await service.upstreamLogins.imap(device.mailboxId);
      // Written before the join, so that the client reads the answer to its own command ahead of
      // anything the mail server sends.
      answer(`OK [CAPABILITY ${capabilities}] Signed in`);
      logins.watch(client, device);
      client.join(upstream);
      return;
    } catch (error) {
      // The password was right: the computer must not ask for another.
      answer(`NO [UNAVAILABLE] ${reasonBehindService(error)}`);
    }
  }
}

export function reasonBehindService(error: unknown): string {
  if (isRefusal(error)) return REFUSED_BEHIND_SERVICE;
  return refusesCertificate(error) ? UNPROVEN_BEHIND_SERVICE : AWAY_BEHIND_SERVICE;
}

async function readPlain(
  client: LineSocket,
  [mechanism = '', initial]: readonly string[],
): Promise<Login | undefined> {
  if (mechanism.toUpperCase() !== 'PLAIN') return undefined;
  // Without an initial response the client waits for this empty invitation before it sends the
  // credentials on a line of their own.
  if (initial === undefined) client.write('+ \r\n');
  return plainLogin(initial ?? (await client.line()));
}

export function plainLogin(base64: string): Login | undefined {
  // The parts are divided by NUL: "\0ann\0pw" gives the username "ann" and the password "pw". The
  // first part, an identity to act as, is ignored, and fewer than three parts give undefined.
  const [, username, password] = Buffer.from(base64, 'base64').toString('utf8').split('\0');
  return username === undefined || password === undefined ? undefined : { username, password };
}

/** The words of a command. One can be quoted, or follow as so many bytes of its own. */
export async function readCommand(client: LineSocket): Promise<string[]> {
  const words: string[] = [];
  let rest = await client.line();
  // Each look at a line with many blanks at its end would take as long as they are.
  while (/\S/.test(rest)) {
    // For example, LOGIN "x y" {3} gives the words LOGIN and x y, then the length 3. A length
    // counts only at the end of the line; anywhere else {3} is a plain word.
    const [whole, quoted, length, isWaiting, plain] =
      /^ *(?:"((?:[^"\\]|\\.)*)"|\{(\d+)(\+?)\}$|([^ ]+))/.exec(rest) ?? [];
    if (whole === undefined) throw new BrokenTalk('That is no command');
    rest = rest.slice(whole.length);
    if (length === undefined) {
      words.push(plain ?? quoted!.replace(/\\(.)/g, '$1'));
      continue;
    }
    // After {3} the client waits to be invited; after {3+} it sends at once.
    if (isWaiting === '') client.write('+ Go on\r\n');
    words.push(await client.bytes(Number(length)));
    rest = await client.line();
  }
  return words;
}
