/*
 * Talks ManageSieve with a computer until it has signed in, then opens the mailbox's own filter
 * server and relays between the two. Up to then all answers come from the loop here; afterwards
 * the relay reads the commands and asks the publisher about each script to be stored. Only the
 * script with Quenby's own name takes the way through the owner's check, one at a time for each
 * mailbox.
 */
import { QUENBY_SCRIPT_NAME } from '../../app/src/sieve/quenby-script';
import { filterLogin } from '../filters/filter-login';
import { inTurn } from '../filters/filter-turns';
import { publishAsOwner } from '../filters/owner-of-rules';
import type { Service } from '../service';
import type { Certificate } from './certificate';
import type { DeviceLogins } from './device-logins';
import type { DevicePassword } from './device-passwords';
import { plainLogin, readCommand } from './imap-gateway';
import { BrokenTalk, type LineSocket } from './line-socket';
import { relaySieve, type SieveRelayOptions } from './sieve-relay';

const UNREACHABLE = 'NO (TRYLATER) "The filters of the mail server cannot be reached"\r\n';

/** The same for the filters of the mail server, which nobody reaches without TLS. */
export async function serveSieve(
  service: Service,
  logins: DeviceLogins,
  client: LineSocket,
  certificate: Certificate,
): Promise<void> {
  // Decides both what the greeting offers and whether a login is accepted.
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
    // The OK has to leave before the handshake, as the computer begins TLS only after it. The
    // second greeting then offers PLAIN and no longer STARTTLS.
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
    // Without a first response the computer waits for a challenge. An empty one makes it send the
    // login as its next line.
    if (initial === undefined) client.write('""\r\n');
    const login = plainLogin(initial ?? (await readCommand(client))[0] ?? '');
    const device = login && (await logins.signIn(login));
    if (!device) {
      client.write('NO "The address or the password is not right"\r\n');
      continue;
    }
    let upstream: LineSocket;
    try {
      // Opened before the OK, so that a failure can still be told as an answer to the login, and
      // the computer may try again on the same connection.
      upstream = await service.upstreamLogins.sieve(device.mailboxId);
    } catch {
      client.write(UNREACHABLE);
      continue;
    }
    client.write('OK\r\n');
    logins.watch(client, device);
    const onScript = publisherFor(service, device);
    return relaySieve({ client, upstream, onScript });
  }
}

/**
 * Computers that find no rules of their own on the server put them there. Those of a colleague would end without a
 * word. Scripts of other programs are nobody's business.
 */
function publisherFor(
  service: Service,
  { personId, mailboxId }: DevicePassword,
): SieveRelayOptions['onScript'] {
  const publish = async (script: string, pass: () => Promise<boolean>) => {
    // Looked up for each script, since the right to the mailbox can end while the connection
    // lasts.
    const mailbox = service.mailboxes.ofPerson(personId, mailboxId);
    if (!mailbox) throw new BrokenTalk('The right to the mailbox has gone');
    const login = filterLogin(service, mailboxId);
    await publishAsOwner({ service, personId, mailbox }, { login, script }, pass);
  };
  return async (name, script, pass) => {
    if (name !== QUENBY_SCRIPT_NAME) {
      // The server's answer has already reached the computer through pass, so there is nothing to
      // add.
      await pass();
      return undefined;
    }
    try {
      await inTurn(mailboxId, () => publish(script, pass));
      return undefined;
    } catch (error) {
      // Ends the connection, as the talk cannot go on. Other errors become the text of a NO, in
      // quotes: each run of quotes, backslashes and white space turns into one space, so 'rules of
      // "Ann"' followed by a line break and 'now' is sent as 'rules of Ann now'.
      if (error instanceof BrokenTalk) throw error;
      return (error as Error).message.replace(/["\\\s]+/g, ' ');
    }
  };
}
