/*
 * Opens sessions on a test mail server and checks what gets switched on at login and whether
 * `traffic` can show that an upload moves. Each test calls `open`, which fills the shared `server`
 * and `session`. After each test both are closed, the session first.
 */
import { afterEach, expect, it, vi } from 'vitest';
import {
  startMailServer,
  type MailServer,
  type MailServerOptions,
} from '../../testing/mail-server';
import type { ServerLogin } from '../account';
import { ImapSession } from './imap-session';

let server: MailServer;
let session: ImapSession;

async function open(
  security: ServerLogin['security'] = 'none',
  options: MailServerOptions = {},
): Promise<string[]> {
  server = await startMailServer(options);
  const { host, port, tlsPort, network } = server.imap;
  const [{ email: username, password }] = server.accounts;
  const said: string[] = [];
  // Hooked in before the session opens, so the commands of the login are in the list too, and it
  // goes on growing after it is returned.
  network.beforeCommand = text => said.push(text);
  session = await ImapSession.open(
    {
      ...{ host, username, password, security, allowsUnprovenCertificate: true },
      port: security === 'tls' ? tlsPort : port,
    },
    { log: { write() {} }, name: 'test', verbose: false },
  );
  return said;
}
afterEach(async () => {
  session.close();
  await server.stop();
});

it('has the server count changes, and keep to names that every mail program can read', async () => {
  const capabilities = 'IMAP4rev1 ENABLE CONDSTORE QRESYNC UTF8=ACCEPT';
  const said = await open('none', { imap: { capabilities } });
  // For these two `offers` looks at what is enabled, so the server's announcement alone would not
  // make them true.
  expect([session.offers('CONDSTORE'), session.offers('QRESYNC')]).toEqual([true, true]);
  expect(said.join('')).not.toContain('UTF8');
});

it.each(['none', 'tls'] as const)(
  'tells a slow upload from a dead one (TLS: %s)',
  async tls => {
    await open(tls);
    const { up } = server.imap.network;
    up.bytesPerSecond = 3_000_000;
    const upload = session.append('Drafts', Buffer.alloc(20_000_000, 'photo\r\n'), []);
    // The upload never gets to its end: closing the session breaks it off, and without a handler
    // that rejection would fail the run.
    upload.catch(() => undefined);
    const movesWithin = async (milliseconds: number) => {
      const before = await session.traffic();
      const isOther = async () => {
        const { underWay } = await session.traffic();
        expect(underWay > 0 && underWay !== before.underWay).toBe(true);
      };
      await vi.waitFor(isOther, milliseconds);
    };
    for (let look = 0; look < 4; look++) await movesWithin(5000);
    up.bytesPerSecond = 1;
    // Bytes already on their way may still drain after the slowdown, so a half second without
    // movement is looked for repeatedly, for up to 5 seconds.
    await vi.waitFor(() => expect(movesWithin(500)).rejects.toThrow(), 5000);
  },
  20_000,
);
