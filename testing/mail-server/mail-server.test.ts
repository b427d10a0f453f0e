import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { ImapFlow } from 'imapflow';
import { createTransport } from 'nodemailer';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { startMailServer, type MailServer, type MailServerOptions, type TestAccount } from '.';
import { logIn as connect } from './log-in';

const letter = (subject: string) =>
  `From: Ann <ann@example.org>\r\nTo: ben@example.org\r\nSubject: ${subject}\r\n\r\nHello Ben\r\n`;

let server: MailServer;
const clients: ImapFlow[] = [];

async function start(options?: MailServerOptions): Promise<MailServer> {
  return (server = await startMailServer(options));
}

async function logIn(account?: TestAccount, options?: { secure: boolean }): Promise<ImapFlow> {
  const client = await connect(server, account, options);
  clients.push(client);
  return client;
}

const subjectsIn = async (client: ImapFlow, folder: string) => {
  await client.mailboxOpen(folder);
  return (await client.fetchAll('1:*', { envelope: true })).map(
    ({ envelope }) => envelope!.subject,
  );
};

afterEach(async () => {
  for (const client of clients.splice(0)) client.close();
  await server.stop();
});

describe('IMAP', () => {
  it('shows folders with their uses, over TLS and plain, and leaves nothing behind', async () => {
    await start();
    const folder = dirname(server.certificateFile);
    for (const secure of [true, false]) {
      const client = await logIn(server.accounts[1], { secure });
      const uses = (await client.list()).map(({ path, specialUse }) => [path, specialUse]);
      expect(uses).toEqual(
        expect.arrayContaining([
          ['Sent', '\\Sent'],
          ['Junk', '\\Junk'],
        ]),
      );
    }
    await server.stop();
    expect(existsSync(folder)).toBe(false);
    await expect(logIn()).rejects.toThrow();
  });

  it.each<MailServerOptions['imap'] & object>([
    { separator: '/', layout: 'fs' },
    { separator: '.', layout: 'maildir++', prefix: 'INBOX.' },
  ])('finds what was written to the disk with %j', async imap => {
    await start({ imap: { ...imap, folders: { Entwürfe: '\\Drafts' } } });
    const folder = `${imap.prefix ?? ''}Entwürfe${imap.separator}Reise`;
    server.deliver('ann@example.org', letter('Second'), folder, { date: new Date(2e12) });
    server.deliver('ann@example.org', letter('First'), folder, {
      flags: ['\\Seen'],
      date: new Date(1e12),
    });
    const client = await logIn();
    const listed = (await client.list()).map(({ path, specialUse }) => [path, specialUse]);
    expect(listed).toContainEqual([`${imap.prefix ?? ''}Entwürfe`, '\\Drafts']);
    expect(await subjectsIn(client, folder)).toEqual(['First', 'Second']);
    const first = await client.fetchOne('1', { flags: true, internalDate: true });
    expect(first).toMatchObject({
      flags: new Set(['\\Seen', '\\Recent']),
      internalDate: new Date(1e12),
    });
  });

  it('plays a poorer server, also from one moment to the next', async () => {
    await start({ imap: { without: ['MOVE', 'UIDPLUS'], specialUse: false } });
    const poor = await logIn();
    expect([...poor.capabilities.keys()]).not.toEqual(expect.arrayContaining(['MOVE']));
    expect(poor.capabilities.has('IDLE')).toBe(true);
    expect(poor.capabilities.has('SPECIAL-USE')).toBe(false);

    await server.restart({ without: ['IDLE'], quota: '1M' });
    const other = await logIn();
    expect([other.capabilities.has('MOVE'), other.capabilities.has('IDLE')]).toEqual([true, false]);
    const tooLarge = letter('Large') + 'x'.repeat(2_000_000);
    await expect(other.append('Sent', tooLarge)).rejects.toMatchObject({
      serverResponseCode: 'OVERQUOTA',
    });
  });

  it('changes a password and renumbers a folder', async () => {
    await start();
    server.deliver('ann@example.org', letter('Kept'));
    const before = await (await logIn()).mailboxOpen('INBOX');
    await server.changePassword('ann@example.org', 'new');
    await expect(logIn()).rejects.toMatchObject({ authenticationFailed: true });
    server.mailbox('ann@example.org').renumber('INBOX');
    const client = await logIn({ email: 'ann@example.org', password: 'new' });
    const after = await client.mailboxOpen('INBOX');
    expect(after.exists).toBe(1);
    expect(after.uidValidity).not.toBe(before.uidValidity);
  });

  it('is far away, falls silent, breaks off in the middle', async () => {
    await start();
    const client = await logIn();
    server.imap.network.latency = 100;
    const begin = performance.now();
    await client.noop();
    expect(performance.now() - begin).toBeGreaterThan(95);
    server.imap.network.latency = 0;

    server.deliver('ann@example.org', letter('Long') + 'x'.repeat(1_000_000));
    await client.mailboxOpen('INBOX');
    server.imap.network.cutAfter(500_000);
    await expect(client.fetchOne('1', { source: true })).rejects.toThrow();
    const next = await logIn();
    server.imap.network.silence();
    const answer = vi.fn();
    next.noop().then(answer, () => {});
    await new Promise(resolve => setTimeout(resolve, 200));
    expect(answer).not.toHaveBeenCalled();
    expect(next.usable).toBe(true);
  });
});

describe('SMTP', () => {
  const transport = (secure = false) =>
    createTransport({
      host: server.smtp.host,
      port: secure ? server.smtp.tlsPort : server.smtp.port,
      secure,
      requireTLS: !secure,
      tls: { rejectUnauthorized: false },
      auth: { user: 'ann@example.org', pass: 'ann-secret' },
    });
  const mail = {
    from: 'ann@example.org',
    to: ['Ben@example.org', 'far@example.net'],
    subject: 'Lunch',
  };

  it.each([true, false])('delivers into the mailboxes (TLS from the start: %s)', async secure => {
    await start({ sentCopiesIn: 'Sent' });
    const ben = await logIn(server.accounts[1]);
    await ben.mailboxOpen('INBOX');
    const arrived = new Promise(resolve => ben.once('exists', resolve));
    void ben.idle();
    await transport(secure).sendMail(mail);
    await arrived;
    expect(await subjectsIn(ben, 'INBOX')).toEqual(['Lunch']);
    expect(await subjectsIn(await logIn(), 'Sent')).toEqual(['Lunch']);
    expect(server.received).toMatchObject([{ to: mail.to, user: 'ann@example.org', secure: true }]);
  });

  it('refuses as told', async () => {
    await start();
    server.smtp.refuse({
      at: 'recipient',
      address: 'far@example.net',
      code: 550,
      text: 'No such user',
    });
    server.smtp.refuse({ at: 'message', code: 451, times: 1 });
    await expect(transport().sendMail(mail)).rejects.toMatchObject({ responseCode: 451 });
    expect(server.received).toEqual([]);
    const sent = await transport().sendMail(mail);
    expect([sent.accepted, sent.rejected]).toEqual([['Ben@example.org'], ['far@example.net']]);
    expect(server.received).toMatchObject([{ to: ['Ben@example.org'] }]);
  });

  it('shares a narrow line with the mail that comes in', async () => {
    await start();
    const text = 'x'.repeat(50_000);
    const client = await logIn();
    server.imap.network.up.bytesPerSecond = 200_000;
    server.imap.network.down.bytesPerSecond = 100_000;
    const begin = performance.now();
    await Promise.all([client.append('Drafts', text), transport().sendMail({ ...mail, text })]);
    expect(performance.now() - begin).toBeGreaterThan(480);
    await client.mailboxOpen('Drafts');
    const beforeFetch = performance.now();
    await client.fetchOne('1', { source: true });
    expect(performance.now() - beforeFetch).toBeGreaterThan(480);
  });

  it('can lose the connection between delivery and answer', async () => {
    await start();
    server.smtp.beforeAnswer = () => server.smtp.network.cut();
    await expect(transport().sendMail(mail)).rejects.toThrow();
    expect(server.received).toHaveLength(1);
  });
});
