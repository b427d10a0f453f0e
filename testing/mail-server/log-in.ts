import { ImapFlow } from 'imapflow';
import type { MailServer, TestAccount } from '.';

/** Another mail program of the same person: it sees and changes what is on the server. */
export async function logIn(
  { accounts, imap }: MailServer,
  account: TestAccount = accounts[0]!,
  { secure = false } = {},
): Promise<ImapFlow> {
  const client = new ImapFlow({
    host: imap.host,
    port: secure ? imap.tlsPort : imap.port,
    secure,
    tls: { rejectUnauthorized: false },
    auth: { user: account.email, pass: account.password },
    logger: false,
  });
  client.on('error', () => {}); // calls fail as well, and that is where a test looks
  await client.connect();
  return client;
}
