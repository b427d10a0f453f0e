import { restAfterRefusal, restLeft } from '../../app/src/flux/models/login-rest';
import { LoginJudge } from '../../engine/connection/login-judge';
import {
  AWAY_BEHIND_SERVICE,
  REFUSED_BEHIND_SERVICE,
  refusesCertificate,
  refusesCredentials,
  UNPROVEN_BEHIND_SERVICE,
} from '../../engine/error-keys';
import type { Service } from '../service';
import type { DeviceLogins, Login } from './device-logins';
import { BrokenTalk, type LineSocket } from './line-socket';
import { openImap, upstreamOf } from './upstream';

const CAPABILITIES = 'IMAP4rev1 SASL-IR AUTH=PLAIN ID';

/** By mailbox and the time of its password, for those refused once: a server may only have a bad moment. */
const judges = new Map<string, LoginJudge>();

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
    const device = await logins.signIn(client, login);
    if (!device) {
      answer('NO [AUTHENTICATIONFAILED] The address or the password is not right');
      continue;
    }
    // Each computer comes back every few minutes, and the server would lock the mailbox after some refusals.
    const { id, changedAt, loginRest } = service.mailboxes.get(device.mailboxId)!;
    if (loginRest && restLeft(loginRest, true) > 0) {
      answer(`NO [UNAVAILABLE] ${REFUSED_BEHIND_SERVICE}`);
      continue;
    }
    const password = `${id} ${changedAt}`;
    try {
      const { upstream, capabilities } = await openImap(
        upstreamOf(service, device.mailboxId, 'imap'),
      );
      answer(`OK [CAPABILITY ${capabilities}] Signed in`);
      judges.delete(password);
      if (loginRest) service.mailboxes.noteLogin(id, changedAt, null);
      logins.watch(client, device);
      client.join(upstream);
      return;
    } catch (error) {
      const judge = loginRest ? new LoginJudge(true) : (judges.get(password) ?? new LoginJudge());
      judges.set(password, judge);
      // The mailbox's own engine may not run, or rest for longer than somebody who waits for mail.
      if (judge.failed(error) === 'refused') {
        judges.delete(password);
        service.mailboxes.noteLogin(id, changedAt, restAfterRefusal(loginRest));
      }
      // The password was right: the computer must not ask for another.
      answer(`NO [UNAVAILABLE] ${reasonBehindService(error)}`);
    }
  }
}

function reasonBehindService(error: unknown): string {
  if (refusesCredentials(error)) return REFUSED_BEHIND_SERVICE;
  return refusesCertificate(error) ? UNPROVEN_BEHIND_SERVICE : AWAY_BEHIND_SERVICE;
}

async function readPlain(
  client: LineSocket,
  [mechanism = '', initial]: readonly string[],
): Promise<Login | undefined> {
  if (mechanism.toUpperCase() !== 'PLAIN') return undefined;
  if (initial === undefined) client.write('+ \r\n');
  return plainLogin(initial ?? (await client.line()));
}

export function plainLogin(base64: string): Login | undefined {
  const [, username, password] = Buffer.from(base64, 'base64').toString('utf8').split('\0');
  return username === undefined || password === undefined ? undefined : { username, password };
}

/** The words of a command. One can be quoted, or follow as so many bytes of its own. */
export async function readCommand(client: LineSocket): Promise<string[]> {
  const words: string[] = [];
  let rest = await client.line();
  while (rest.trim() !== '') {
    const [whole, quoted, length, isWaiting, plain] =
      /^ *(?:"((?:[^"\\]|\\.)*)"|\{(\d+)(\+?)\}$|([^ ]+))/.exec(rest) ?? [];
    if (whole === undefined) throw new BrokenTalk('That is no command');
    rest = rest.slice(whole.length);
    if (length === undefined) {
      words.push(plain ?? quoted!.replace(/\\(.)/g, '$1'));
      continue;
    }
    if (isWaiting === '') client.write('+ Go on\r\n');
    words.push(await client.bytes(Number(length)));
    rest = await client.line();
  }
  return words;
}
