import type { Service } from '../service';
import type { Certificate } from './certificate';
import type { DeviceLogins } from './device-logins';
import { plainLogin, readCommand } from './imap-gateway';
import type { LineSocket } from './line-socket';

/** The same for the filters of the mail server, which nobody reaches without TLS. */
export async function serveSieve(
  service: Service,
  logins: DeviceLogins,
  client: LineSocket,
  certificate: Certificate,
): Promise<void> {
  let isSecure = false;
  // What a script may hold is only known with the mail server: computers ask for it once they are in.
  const greet = () =>
    client.write(
      `"IMPLEMENTATION" "Quenby"\r\n"SASL" "${isSecure ? 'PLAIN' : ''}"\r\n"SIEVE" ""\r\n` +
        `${isSecure ? '' : '"STARTTLS"\r\n'}"VERSION" "1.0"\r\nOK\r\n`,
    );
  greet();
  for (;;) {
    const [name = '', mechanism = '', initial] = await readCommand(client);
    const command = name.toUpperCase();
    if (command === 'CAPABILITY') {
      greet();
      continue;
    }
    if (command === 'NOOP') {
      client.write('OK\r\n');
      continue;
    }
    if (command === 'LOGOUT') {
      client.end('OK\r\n');
      return;
    }
    if (command === 'STARTTLS' && !isSecure) {
      client.write('OK\r\n');
      await client.secureFor(certificate);
      isSecure = true;
      greet();
      continue;
    }
    if (command !== 'AUTHENTICATE' || mechanism.toUpperCase() !== 'PLAIN' || !isSecure) {
      client.write('NO "Please sign in first"\r\n');
      continue;
    }
    if (initial === undefined) client.write('""\r\n');
    const login = plainLogin(initial ?? (await readCommand(client))[0] ?? '');
    const device = login && (await logins.signIn(client, login));
    if (!device) {
      client.write('NO "The address or the password is not right"\r\n');
      continue;
    }
    try {
      const upstream = await service.upstreamLogins.sieve(device.mailboxId);
      client.write('OK\r\n');
      logins.watch(client, device);
      client.join(upstream);
      return;
    } catch {
      client.write('NO (TRYLATER) "The filters of the mail server cannot be reached"\r\n');
    }
  }
}
