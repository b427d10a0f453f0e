/*
 * Tests the mail gateway end to end, with real IMAP and SMTP clients that go through a running
 * service to a mail server the tests steer. Apart from the last, the tests get a device password
 * over HTTP, sign in with it, and look at what the computer is told when a password is wrong,
 * revoked or renewed, or when the mail server refuses or is cut off. Some also fill in the
 * portal's forms as a person at a browser would. IMAP clients opened through the helper gather in
 * one list, which is emptied after each test.
 */
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect as connectTls } from 'node:tls';
import Sqlite from 'better-sqlite3';
import { ImapFlow } from 'imapflow';
import { createTransport } from 'nodemailer';
import { afterAll, afterEach, expect, it } from 'vitest';
import { placesOf } from '../../app/src/config/service-places';
import { isRefusedBehindService } from '../../engine/error-keys';
import { clientDraft } from '../../testing/client-draft';
import { engineAccount, removeEngineProgram, startEngine } from '../../testing/engine';
import { letter } from '../../testing/engine-bed';
import { FormBrowser, ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();
/**
 * Takes whatever certificate the gateway shows, so the tests need no trusted one.
 */
const tls = { rejectUnauthorized: false };
const clients: ImapFlow[] = [];
afterEach(() => clients.splice(0).forEach(client => client.close()));

afterAll(removeEngineProgram);

async function newPassword(as = bed.ann): Promise<string> {
  const path = `/v1/accounts/${await bed.mailboxOf(as)}/device-credential`;
  const body = { deviceLabel: 'Quenby on desk' };
  return (await bed.ask(`POST ${path}`, { as, body })).json.password;
}

async function connect(pass: string, user = 'ann@example.org'): Promise<ImapFlow> {
  const { host, imapPort: port } = placesOf(bed.site).mail;
  const auth = { user, pass };
  const client = new ImapFlow({ host, port, secure: true, tls, auth, logger: false });
  // An error event without a listener would be thrown and end the run. A failed sign-in still
  // reaches the test, as the rejection of connect.
  client.on('error', () => undefined);
  // Listed before connecting, so that a client whose sign-in fails is closed after the test as
  // well.
  clients.push(client);
  await client.connect();
  return client;
}

it('opens a mailbox for each computer with its own password, and shuts one out alone', async () => {
  // Two sessions of one person stand for two computers, since a device password is tied to the
  // session that has asked for it.
  const [lost, kept] = [await bed.signIn(bed.ann), await bed.signIn(bed.ann)];
  const [one, other] = [await newPassword(lost), await newPassword(kept)];
  const [client, stays] = [await connect(one), await connect(other)];
  bed.mail.deliver('ann@example.org', letter('Through the gateway'));
  await client.mailboxOpen('INBOX');
  const found = await client.fetchAll('1:*', { envelope: true });
  expect(found.map(({ envelope }) => envelope?.subject)).toEqual(['Through the gateway']);
  expect(client.capabilities.has('IDLE')).toBe(true);

  // Neither the password of the mail account itself nor a good device password under another
  // address opens the mailbox.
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
  // Both computers have the same label, so the test cannot tell which one the first button on the
  // page belongs to, and waits for whichever closes. It listens before the form is sent, as the
  // event could otherwise be missed.
  const closed = Promise.race([once(client, 'close'), once(stays, 'close')]);
  const [, revoked = ''] = /name="computer" value="(\w+)"/.exec(browser.page)!;
  await browser.submit({ computer: revoked });
  await closed;
  expect([client.usable, stays.usable].filter(Boolean)).toHaveLength(1);
  // Whoever was shut out would otherwise get the next password with it.
  const sessions = [lost, kept].map(as => bed.ask('GET /v1/accounts', { as }));
  // Sorted, because either computer may be the one shut out: its session now gets 401, while the
  // other's still gets 200.
  expect((await Promise.all(sessions)).map(({ status }) => status).toSorted()).toEqual([200, 401]);
});

it('sends, with the answer of the mail server for each recipient', async () => {
  const { host, smtpPort: port } = placesOf(bed.site).mail;
  const auth = { user: 'ann@example.org', pass: await newPassword() };
  const transport = createTransport({ host, port, secure: true, tls, auth });
  // With one recipient refused and one accepted, the sending succeeds as a whole, so the refusal
  // has to show in the list of rejected addresses.
  bed.mail.smtp.refuse({ at: 'recipient', address: 'far@example.net', code: 550, text: 'Unknown' });
  const to = ['ben@example.org', 'far@example.net'];
  const sent = await transport.sendMail({ from: 'ann@example.org', to, subject: 'Hello' });
  expect(sent).toMatchObject({ accepted: ['ben@example.org'], rejected: ['far@example.net'] });
  expect(bed.mail.received).toMatchObject([{ user: 'ann@example.org' }]);
  const wrong = createTransport({ host, port, secure: true, tls, auth: { ...auth, pass: 'x' } });
  await expect(wrong.verify()).rejects.toMatchObject({ responseCode: 535 });
});

it('lets nobody shut out the computers of a house by trying another program there', async () => {
  const { host, smtpPort: port } = placesOf(bed.site).mail;
  const verify = (pass: string) =>
    createTransport({
      host,
      port,
      secure: true,
      tls,
      auth: { user: 'ann@example.org', pass },
    }).verify();
  // Waits until all 25 tries are refused, so that the right password is tried only after the wrong
  // ones have had their effect.
  const wrong = await Promise.allSettled(Array.from({ length: 25 }, () => verify('ann-secret')));
  expect(wrong.map(({ status }) => status)).not.toContain('fulfilled');
  expect(await verify(await newPassword())).toBe(true);
});

it('asks for no other password while the mail server is away', async () => {
  const password = await newPassword();
  // The device password stays good; only the one the service keeps for the account stops working.
  // So the computer must hear that the server is unavailable, not that its sign-in failed.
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
  // Writes straight into the service's database, for every mailbox, so that the test need not wait
  // for a rest to build up or run out.
  const restUntil = (untilAskedFor: number) => {
    const rest = JSON.stringify({ refusals: 2, until: inAnHour, untilAskedFor });
    database.prepare('UPDATE Mailbox SET loginRest = ?').run(rest);
  };
  // With untilAskedFor in the past, a computer's sign-in still reaches the server. Its refusal
  // raises the count from 2 to 3 and moves untilAskedFor into the future.
  restUntil(0);
  await connect(password).catch(() => undefined);
  // Nor one that has refused the next try, too.
  const [longest] = (rests.all() as string[])
    .map(text => JSON.parse(text))
    .sort((a, b) => b.refusals - a.refusals);
  expect(longest.refusals).toBe(3);
  expect(longest.untilAskedFor).toBeGreaterThan(Date.now());
  restUntil(inAnHour);
  // The server takes the old password again from here, so a refusal now can only come from the
  // rest that was written, not from the server.
  await bed.mail.changePassword('ann@example.org', 'ann-secret');
  expect(isRefusedBehindService(await connect(password).catch(error => error))).toBe(true);
  restUntil(0);
  // Nor for one computer after the other while it does not answer.
  const { network } = bed.mail.imap;
  let tries = 0;
  // The delay keeps the first try open while the other computers arrive, and the cut then fails
  // it. A count of 1 for three computers shows that they shared it.
  network.latency = 2000;
  network.beforeCommand = text => {
    if (!text.includes('LOGIN {')) return;
    tries++;
    network.cut();
  };
  await Promise.allSettled(Array.from({ length: 3 }, () => connect(password)));
  expect(tries).toBe(1);
  Object.assign(network, { latency: 0, beforeCommand: undefined });
  expect((await connect(password)).usable).toBe(true);
  // Every row was filled above, so a null shows that the successful sign-in has cleared one.
  expect(rests.all()).toContain(null);
  database.close();
});

it('tries a refused password once for all computers and messages, and a new one at once', async () => {
  const password = await newPassword(bed.ben);
  const tries = { imap: 0, smtp: 0 };
  bed.mail.imap.network.beforeCommand = text => {
    if (text.includes('LOGIN {')) tries.imap++;
  };
  bed.mail.smtp.network.beforeCommand = text => {
    if (text.startsWith('AUTH ')) tries.smtp++;
  };
  const { host, smtpPort: port } = placesOf(bed.site).mail;
  const auth = { user: bed.ben.email, pass: password };
  const send = () => createTransport({ host, port, secure: true, tls, auth }).verify();

  // Some servers take no mail with the password that opens the inbox.
  const accept = bed.mail.smtp.refuse({ at: 'login', code: 534, text: 'Use another password' });
  // A refusal by SMTP alone comes through with the server's own code and text, and does not keep
  // the same password from opening the inbox.
  const alone = { responseCode: 534, response: expect.stringContaining('Use another password') };
  await expect(send()).rejects.toMatchObject(alone);
  expect((await connect(password, bed.ben.email)).usable).toBe(true);
  accept();
  expect(await send()).toBe(true);

  await bed.mail.changePassword(bed.ben.email, 'renewed');
  // The sign-ins above were counted too, so counting starts afresh once the password has changed.
  Object.assign(tries, { imap: 0, smtp: 0 });
  // SMTP is asked three times and IMAP once in between, yet each mail server may see only one try;
  // the remaining attempts have to be answered from what is known.
  for (const attempt of [send, send, () => connect(password, bed.ben.email), send]) {
    expect(isRefusedBehindService(await attempt().catch((error: unknown) => error))).toBe(true);
  }
  expect(tries).toEqual({ imap: 1, smtp: 1 });

  const browser = new FormBrowser(bed.site);
  await browser.open(`/portal/mailbox?id=${await bed.mailboxOf(bed.ben)}`);
  await browser.submit({ email: bed.ben.email, password: bed.ben.password });
  // Once the new password is stored, the very next message must go through, without waiting for a
  // rest to end.
  await browser.submit({ change: 'password', 'new-password': 'renewed' });
  expect(await send()).toBe(true);
});

it('lets a message on a computer wait until the mailbox has its new password', async () => {
  const { host, imapPort, smtpPort } = placesOf(bed.site).mail;
  const account = engineAccount(bed.mail, { email: bed.ann.email, password: await newPassword() });
  // Later spreads win, so the engine keeps its account but talks to the gateway instead of the
  // mail server.
  const settings = {
    ...account.settings,
    ...{ imap_host: host, imap_port: imapPort, imap_security: 'SSL / TLS' },
    ...{ smtp_host: host, smtp_port: smtpPort, smtp_security: 'SSL / TLS' },
    ...{ imap_allow_insecure_ssl: true, smtp_allow_insecure_ssl: true },
  };
  const configDir = await mkdtemp(join(tmpdir(), 'drovan-'));
  const engine = await startEngine({ configDir, account: { ...account, settings } });
  try {
    await engine.waitForObject('Folder');
    // The connection for incoming mail stays as it is.
    await bed.mail.changePassword(bed.ann.email, 'renewed');
    const draft = clientDraft(account.id, { subject: 'Patience' });
    await engine.perform('SyncbackDraftTask', { draft });
    // Not awaited to its end, unlike the task before: this one has to stay unfinished while the
    // password is renewed below.
    const id = engine.queue('SendDraftTask', { draft });
    await engine.waitForObject('ProcessState', ({ isLoginRefused }) => !!isLoginRefused, 40_000);

    const browser = new FormBrowser(bed.site);
    await browser.open(`/portal/mailbox?id=${await bed.mailboxOf(bed.ann)}`);
    await browser.submit({ email: bed.ann.email, password: bed.ann.password });
    await browser.submit({ change: 'password', 'new-password': 'renewed' });
    // The same task, not a second one, must end without an error after the renewal.
    expect((await engine.endOf(id, 90_000)).error).toBeUndefined();
  } finally {
    // The engine goes first, as it could still be writing into the folder that is removed next.
    await engine.kill('SIGKILL');
    await rm(configDir, { recursive: true });
  }
}, 150_000);

it('keeps no endless command of somebody who has not signed in', async () => {
  const { host, imapPort: port } = placesOf(bed.site).mail;
  const stranger = connectTls({ host, port, ...tls });
  stranger.on('error', () => undefined);
  const closed = new Promise(resolve => stranger.on('close', resolve));
  // Four such parts make about 240,000 bytes, more than the 131,072 that a LineSocket takes before
  // sign-in. The plus sign means that the sender waits for no invitation, so all can be written at
  // once.
  const part = ` {60000+}\r\n${'x'.repeat(60_000)}`;
  stranger.resume().write(`a LOGIN${part.repeat(4)}`);
  await closed;
  // Whoever is only silent may stay for longer.
}, 30_000);
