import { refusesCredentials } from '../../engine/error-keys';
import type { Service } from '../service';
import type { DeviceLogins } from './device-logins';
import { plainLogin, reasonBehindService } from './imap-gateway';
import type { LineSocket } from './line-socket';
import { RefusedSmtpLogin } from './upstream';

/** The same for sending: the mail server's own answer for each recipient reaches the computer. */
export async function serveSmtp(
  service: Service,
  logins: DeviceLogins,
  client: LineSocket,
): Promise<void> {
  const answer = (text: string) => client.write(`${text}\r\n`);
  answer('220 Quenby is ready');
  for (;;) {
    const [name = '', mechanism = '', initial] = (await client.line()).split(' ');
    switch (name.toUpperCase()) {
      case 'EHLO':
        // Whose server it will be is not known yet, so nothing is offered that it may not have.
        client.write('250-localhost\r\n250 AUTH PLAIN LOGIN\r\n');
        continue;
      case 'HELO':
      case 'NOOP':
      case 'RSET':
        answer('250 Done');
        continue;
      case 'QUIT':
        client.end('221 Until later\r\n');
        return;
      case 'AUTH':
        break;
      default:
        answer('530 Please sign in first');
        continue;
    }
    const login = await readLogin(client, mechanism, initial);
    const device = login && (await logins.signIn(login));
    if (!device) {
      answer('535 The address or the password is not right');
      continue;
    }
    try {
      const upstream = await service.upstreamLogins.smtp(device.mailboxId);
      answer('235 Signed in');
      logins.watch(client, device);
      client.join(upstream);
      return;
    } catch (error) {
      // Incoming mail has another password, or comes with this one. The person hears of it at once, and decides.
      if (error instanceof RefusedSmtpLogin && refusesCredentials(error)) {
        answer(error.lines.join('\r\n'));
        continue;
      }
      // Any other answer would be about the message, and the computer would give it up before long.
      client.end(`421 ${reasonBehindService(error)}\r\n`);
      return;
    }
  }
}

async function readLogin(client: LineSocket, mechanism: string, initial: string | undefined) {
  const ask = async (question: string) => {
    client.write(`334 ${question}\r\n`);
    return client.line();
  };
  if (mechanism.toUpperCase() === 'PLAIN') return plainLogin(initial ?? (await ask('')));
  if (mechanism.toUpperCase() !== 'LOGIN') return undefined;
  const decoded = (text: string) => Buffer.from(text, 'base64').toString('utf8');
  // "Username:" and "Password:", as programs expect them.
  const username = decoded(initial ?? (await ask('VXNlcm5hbWU6')));
  return { username, password: decoded(await ask('UGFzc3dvcmQ6')) };
}
