import { once } from 'node:events';
import { join } from 'node:path';
import { connect as connectTls } from 'node:tls';
import Sqlite from 'better-sqlite3';
import { ImapFlow } from 'imapflow';
import { createTransport } from 'nodemailer';
import { afterEach, expect, it } from 'vitest';
import { placesOf } from '../../app/src/config/service-places';
import { isRefusedBehindService } from '../../engine/error-keys';
import { letter } from '../../testing/engine-bed';
import { FormBrowser, ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();
const tls = { rejectUnauthorized: false };
const clients: ImapFlow[] = [];
afterEach(() => clients.splice(0).forEach(client => client.close()));

async function newPassword(as = bed.ann): Promise<string> {
  const path = `/v1/accounts/${await bed.mailboxOf(as)}/device-credential`;
  const body = { deviceLabel: 'Quenby on desk' };
  return (await bed.ask(`POST ${path}`, { as, body })).json.password;
}

async function connect(pass: string, user = 'ann@example.org'): Promise<ImapFlow> {
  const { host, imapPort: port } = placesOf(bed.site).mail;
  const auth = { user, pass };
  const client = new ImapFlow({ host, port, secure: true, tls, auth, logger: false });
  client.on('error', () => undefined);
  clients.push(client);
  await client.connect();
  return client;
}

it('opens a mailbox for each computer with its own password, and shuts one out alone', async () => {
  const [lost, kept] = [await bed.signIn(bed.ann), await bed.signIn(bed.ann)];
  const [one, other] = [await newPassword(lost), await newPassword(kept)];
  const [client, stays] = [await connect(one), await connect(other)];
  bed.mail.deliver('ann@example.org', letter('Through the gateway'));
  await client.mailboxOpen('INBOX');
  const found = await client.fetchAll('1:*', { envelope: true });
  expect(found.map(({ envelope }) => envelope?.subject)).toEqual(['Through the gateway']);
  expect(client.capabilities.has('IDLE')).toBe(true);

  for (const [pass, user] of [
    ['ann-secret', 'ann@example.org'],
    [one, 'ben@example.org'],
  ]) {
    await expect(connect(pass!, user)).rejects.toMatchObject({ authenticationFailed: true });
  }
  const browser = new FormBrowser(bed.site);
  await browser.open('/portal/security');
  await browser.submit({ email: 'ann@example.org', password: 'ann-secret' });
  expect(browser.page).toContain('Quenby on desk');
  const closed = Promise.race([once(client, 'close'), once(stays, 'close')]);
  const [, revoked = ''] = /name="computer" value="(\w+)"/.exec(browser.page)!;
  await browser.submit({ computer: revoked });
  await closed;
  expect([client.usable, stays.usable].filter(Boolean)).toHaveLength(1);
  // Whoever was shut out would otherwise get the next password with it.
  const sessions = [lost, kept].map(as => bed.ask('GET /v1/accounts', { as }));
  expect((await Promise.all(sessions)).map(({ status }) => status).toSorted()).toEqual([200, 401]);
});

it('sends, with the answer of the mail server for each recipient', async () => {
  const { host, smtpPort: port } = placesOf(bed.site).mail;
  const auth = { user: 'ann@example.org', pass: await newPassword() };
  const transport = createTransport({ host, port, secure: true, tls, auth });
  bed.mail.smtp.refuse({ at: 'recipient', address: 'far@example.net', code: 550, text: 'Unknown' });
  const to = ['ben@example.org', 'far@example.net'];
  const sent = await transport.sendMail({ from: 'ann@example.org', to, subject: 'Hello' });
  expect(sent).toMatchObject({ accepted: ['ben@example.org'], rejected: ['far@example.net'] });
  expect(bed.mail.received).toMatchObject([{ user: 'ann@example.org' }]);
  const wrong = createTransport({ host, port, secure: true, tls, auth: { ...auth, pass: 'x' } });
  await expect(wrong.verify()).rejects.toMatchObject({ responseCode: 535 });
});

it('lets no stranger shut a computer out', async () => {
  const { smtpPort: port } = placesOf(bed.site).mail;
  const auth = { user: 'ann@example.org', pass: 'guess' };
  const stranger = { host: '127.0.0.1', localAddress: '127.0.0.2', port, secure: true, tls, auth };
  await Promise.allSettled(Array.from({ length: 20 }, () => createTransport(stranger).verify()));
  const pass = await newPassword();
  const verified = (options: object) => createTransport({ ...stranger, ...options }).verify();
  await expect(verified({ auth: { ...auth, pass } })).rejects.toMatchObject({ responseCode: 535 });
  expect(await verified({ auth: { ...auth, pass }, localAddress: '127.0.0.1' })).toBe(true);
});

it('asks for no other password while the mail server is away', async () => {
  const password = await newPassword();
  await bed.mail.changePassword('ann@example.org', 'new');
  const failure = await connect(password).catch(error => error);
  expect(failure).toMatchObject({ serverResponseCode: 'UNAVAILABLE' });
  const { host, smtpPort: port } = placesOf(bed.site).mail;
  const auth = { user: 'ann@example.org', pass: password };
  const sending = createTransport({ host, port, secure: true, tls, auth }).verify();
  await expect(sending).rejects.toMatchObject({ responseCode: 421 });
  // But says whose password it is.
  expect(isRefusedBehindService(failure)).toBe(true);

  // And asks no server that is left alone after a refusal.
  const database = new Sqlite(join(bed.dataFolder, 'service.db'));
  const inAnHour = Date.now() + 3_600_000;
  const rests = database.prepare('SELECT loginRest FROM Mailbox').pluck();
  const restUntil = (untilAskedFor: number) => {
    const rest = JSON.stringify({ refusals: 2, until: inAnHour, untilAskedFor });
    database.prepare('UPDATE Mailbox SET loginRest = ?').run(rest);
  };
  restUntil(0);
  await connect(password).catch(() => undefined);
  // Nor one that has refused the next try, too.
  const [longest] = (rests.all() as string[])
    .map(text => JSON.parse(text))
    .sort((a, b) => b.refusals - a.refusals);
  expect(longest.refusals).toBe(3);
  expect(longest.untilAskedFor).toBeGreaterThan(Date.now());
  restUntil(inAnHour);
  await bed.mail.changePassword('ann@example.org', 'ann-secret');
  expect(isRefusedBehindService(await connect(password).catch(error => error))).toBe(true);
  restUntil(0);
  expect((await connect(password)).usable).toBe(true);
  expect(rests.all()).toContain(null);
  database.close();
});

it('keeps no endless command of somebody who has not signed in', async () => {
  const { host, imapPort: port } = placesOf(bed.site).mail;
  const stranger = connectTls({ host, port, ...tls });
  stranger.on('error', () => undefined);
  const closed = new Promise(resolve => stranger.on('close', resolve));
  const part = ` {60000+}\r\n${'x'.repeat(60_000)}`;
  stranger.resume().write(`a LOGIN${part.repeat(4)}`);
  await closed;
  // Whoever is only silent may stay for longer.
}, 30_000);
