/*
 * Drives a service that begins without people through its web forms, its HTTP answers and its
 * commands, with a test mail server behind it. The tests share one bed and depend on their order:
 * Ann is made through the link, Ben by a command, then he gets her mailbox and loses it, and in
 * the end he is removed. A test that stops the service also starts it again, since the next one
 * needs it running on the same data folder.
 */
import { existsSync, readdirSync } from 'node:fs';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { FormBrowser, ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed({ people: 'none' });

it('lets whoever has started the service become its first person', async () => {
  // The service prints the link when it starts. The pattern takes everything up to the next white
  // space, so the secret at its end comes whole.
  const link = /http:\S+\/first\/\S+/.exec(bed.output)![0];
  // While nobody is there the API answers 503, and a wrong secret gets the same 404 as a spent
  // one.
  expect((await bed.ask('GET /v1/accounts')).status).toBe(503);
  expect((await bed.ask('GET /first/guess')).status).toBe(404);

  const browser = new FormBrowser(bed.site);
  await browser.open(link);
  const { imap, smtp } = bed.mail;
  const typed = {
    name: 'Ann Example',
    email: 'ann@example.org',
    password: 'for the service',
    'mailbox-password': 'wrong',
    // Its certificate is good only for those who were told of it.
    imap: `tls://${imap.host}:${imap.tlsPort}`,
    smtp: `plain://${smtp.host}:${smtp.port}`,
  };
  // The mailbox password is wrong here. `prepareMailbox` refuses it before anything is written, so
  // nobody has been added and the same link takes the second try.
  await browser.submit(typed);
  // Above the fields: their end is out of sight on most screens.
  expect(browser.page).toMatch(/Check your username and password\. \(IMAP: [^]*<form/);
  await browser.submit({ ...typed, 'mailbox-password': 'ann-secret' });
  expect(browser.address).toBe(`${bed.site}/#sign-in`);

  // The secret is still the right one, but `checkSecret` refuses it as soon as there is a person.
  expect((await bed.request(`GET ${new URL(link).pathname}`)).status).toBe(404);
  const ann = await bed.signIn({ email: 'ann@example.org', password: 'for the service' });
  expect(await bed.mailboxOf(ann)).toMatch(/^[0-9a-f]{8}$/);
});

it('has commands for more people and mailboxes, also beside the running service', async () => {
  const ann = await bed.signIn({ email: 'ann@example.org', password: 'for the service' });
  const [known] = (await bed.ask('GET /v1/accounts', { as: ann })).json;
  // For an address that is known already, the command sets a new password and adds nobody. So the
  // first password has to fail below, and the second has to work.
  await bed.run(['person', 'ben@example.org', '--name', 'Ben Hill'], 'first password');
  await bed.run(['person', 'ben@example.org'], 'second password');
  await expect(
    bed.signIn({ email: 'ben@example.org', password: 'first password' }),
  ).rejects.toThrow();
  const ben = await bed.signIn({ email: 'ben@example.org', password: 'second password' });

  // The command only offers the mailbox. It appears among Ben's accounts after he has taken it
  // with the POST below.
  await bed.run(['mailbox', 'ann@example.org', '--for', 'ben@example.org'], '');
  const { json: offered } = await bed.ask('GET /v1/mailboxes/available', { as: ben });
  expect(offered).toEqual([{ id: expect.any(Number), emailAddress: 'ann@example.org' }]);
  const body = { id: offered[0].id };
  // Taking the same offer twice has to give the same answer, so that a client can repeat its
  // request. The round stands on both sides of the comparison to show which of the two has failed.
  for (const repeated of [1, 2]) {
    const answer = await bed.ask('POST /v1/mailboxes/available', { as: ben, body });
    expect([repeated, answer]).toEqual([repeated, { status: 200, json: {} }]);
  }
  const { json: shared } = await bed.ask('GET /v1/accounts', { as: ben });
  // Nobody writes in the name of somebody else.
  expect(shared).toEqual([{ ...known, displayName: 'Ben Hill' }]);
  expect((await bed.ask('GET /v1/mailboxes/available', { as: ben })).json).toEqual([]);
});

it('ends with a word about the key when it cannot read its passwords', async () => {
  // The service has to be down first: a second one on the same folder would end with "already
  // runs" before the test learns anything about the key.
  await bed.stop();
  const key = join(bed.dataFolder, 'passwords.key');
  const start = () => bed.run(['--port', '5999'], '');
  await rename(key, `${key}.old`);
  await expect(start()).rejects.toThrow('passwords.key is missing');
  // A key that is there but does not fit has to be told apart from a missing one.
  await writeFile(key, 'a'.repeat(43));
  await expect(start()).rejects.toThrow('is another one');
  // With the right key back in its place the service can start, and the tests after this one find
  // their people and mailboxes again.
  await rename(`${key}.old`, key);
  await bed.start();
});

it('takes a mailbox away from a person, and its mail from the disk with the last one', async () => {
  const ann = await bed.signIn({ email: 'ann@example.org', password: 'for the service' });
  const vcf = 'BEGIN:VCARD\r\nVERSION:3.0\r\nFN:Tea Trader\r\nEND:VCARD\r\n';
  const added = await bed.stream(ann);
  // Waits for the end of the task, so that the contact is stored before the mailbox loses its
  // people.
  await added.endOf(await bed.queue(ann, 'SyncbackContactTask', { contact: { info: { vcf } } }));
  added.close();
  const ben = await bed.signIn({ email: 'ben@example.org', password: 'second password' });
  const id = (await bed.ask('GET /v1/accounts', { as: ben })).json[0].accountId;
  // Ben's own session, reading Ann's mailbox. Waiting for a folder makes sure that the stream is
  // in use when his access ends.
  const reader = await bed.stream({ ...ben, email: 'ann@example.org' });
  await reader.object('Folder');
  await bed.run(['mailbox', 'ann@example.org', '--not-for', 'ben@example.org'], '');
  expect((await bed.ask('GET /v1/accounts', { as: ben })).json).toEqual([]);
  expect((await bed.ask(`GET /mail/${id}/head`, { as: ben })).status).toBe(404);
  reader.close();

  // Ann still has the mailbox, so taking it from Ben must leave its folder on the disk.
  const folder = join(bed.dataFolder, 'mail', id);
  expect(existsSync(folder)).toBe(true);
  // Now the last person loses it. After the next start only the state file may remain in the
  // folder; that is polled, as the rest can still be there when `start` returns.
  await bed.run(['mailbox', 'ann@example.org', '--not-for', 'ann@example.org'], '');
  await bed.stop();
  // As after the loss of the database: drafts and contacts that no server has are there alone.
  const unknown = join(bed.dataFolder, 'mail', '0badcafe');
  await mkdir(unknown);
  await bed.start();
  await expect.poll(() => readdirSync(folder)).toEqual([`drovan-${id}.state`]);
  expect(existsSync(unknown)).toBe(true);

  // No server has the contacts, and the next person of that mailbox needs them.
  const [account] = bed.mail.accounts;
  // Ben gets the mailbox this time, not Ann who made the contact: what was kept belongs to the
  // mailbox and not to a person.
  await bed.service.addMailbox(bed.mail, account!, 'ben@example.org');
  const contacts = async () =>
    JSON.stringify((await bed.snapshot({ ...ben, email: account!.email })).lines);
  await expect.poll(contacts, { timeout: 20_000 }).toContain('Tea Trader');
}, 60_000);

it('lets nobody go on who is removed, whatever they had', async () => {
  // He signs in before he is removed, so that the 401 below shows that an existing session ends
  // too.
  const ben = await bed.signIn({ email: 'ben@example.org', password: 'second password' });
  await bed.service.addMailbox(bed.mail, bed.mail.accounts[1]!, 'ann@example.org');
  await bed.run(['mailbox', 'ben@example.org', '--for', 'ben@example.org'], '');
  const told = await bed.run(['person', 'ben@example.org', '--remove'], '');
  expect(told).toContain('ann@example.org is no longer here');
  expect(told).toContain('ben@example.org can no longer use ben@example.org');
  expect(told).toContain(bed.dataFolder);
  expect((await bed.ask('GET /v1/accounts', { as: ben })).status).toBe(401);
  await expect(bed.run(['person', 'ben@example.org', '--remove'], '')).rejects.toThrow(
    'Nobody here',
  );
});

it('says so when a command begins a service elsewhere', async () => {
  const elsewhere = join(bed.dataFolder, 'of another user');
  // The same command runs twice. The first run makes the service in that folder and says so, the
  // second finds it there and must not say it again.
  const addEve = () => bed.run(['person', 'eve@example.org', '--data', elsewhere], 'a password');
  expect(await addEve()).toContain(`There was no service in ${elsewhere} yet.`);
  expect(await addEve()).not.toContain('There was no service');
});

it('runs once on a folder', async () => {
  await expect(bed.run(['--port', '5999'], '')).rejects.toThrow('already runs');
});
