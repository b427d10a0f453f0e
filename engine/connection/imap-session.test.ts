import { afterEach, expect, it } from 'vitest';
import { startMailServer, type MailServer } from '../../testing/mail-server';
import { ImapSession } from './imap-session';

let server: MailServer;
afterEach(() => server.stop());

it('has the server count changes, and keep to names that every mail program can read', async () => {
  const capabilities = 'IMAP4rev1 ENABLE CONDSTORE QRESYNC UTF8=ACCEPT';
  server = await startMailServer({ imap: { capabilities } });
  const { host, port, network } = server.imap;
  const [{ email: username, password }] = server.accounts;
  const said: string[] = [];
  network.beforeCommand = text => said.push(text);
  const session = await ImapSession.open(
    { host, port, username, password, security: 'none', allowsUnprovenCertificate: false },
    { log: { write() {} }, name: 'test', verbose: false },
  );
  expect([session.offers('CONDSTORE'), session.offers('QRESYNC')]).toEqual([true, true]);
  expect(said.join('')).not.toContain('UTF8');
  session.close();
});
