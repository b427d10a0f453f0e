import { expect, it } from 'vitest';
import { FormBrowser, ServiceBed, type ServicePerson } from '../../testing/service-bed';

const bed = new ServiceBed();

async function open(path: string, { email, password }: Omit<ServicePerson, 'token'>) {
  const browser = new FormBrowser(bed.site);
  await browser.open(path);
  await browser.submit({ email, password });
  return browser;
}

const mailboxesOf = async (as: ServicePerson) =>
  (await bed.ask('GET /v1/accounts', { as })).json.map(
    ({ emailAddress }: { emailAddress: string }) => emailAddress,
  );

it('names the browsers in which somebody is signed in', async () => {
  const headers = { 'User-Agent': 'Mozilla/5.0 (Android 15; Mobile; rv:140.0) Firefox/140.0' };
  await bed.ask('GET /v1/accounts', { as: bed.ann, headers });
  expect((await open('/portal/security', bed.ann)).page).toContain('Firefox, Android');
});

it('changes the password of a person who knows the old one', async () => {
  const [browser, elsewhere] = await Promise.all([
    open('/portal/security', bed.ben),
    open('/portal/security', bed.ben),
  ]);
  await browser.submit({ password: 'guess', 'new-password': 'longer secret' });
  expect(browser.page).toContain('That is not your password now.');
  await browser.submit({ password: 'ben-secret', 'new-password': 'short' });
  expect(browser.page).toContain('at least 8 characters');
  await browser.submit({ password: 'ben-secret', 'new-password': 'longer secret' });
  expect(browser.page).toContain('Leave these pages');
  await elsewhere.open('/portal/security');
  expect(elsewhere.page).toContain('Sign in to Kestova');
  await expect(bed.signIn(bed.ben)).rejects.toThrow();
  expect((await bed.ask('GET /v1/accounts', { as: bed.ben })).status).toBe(401);
  bed.ben = await bed.signIn({ email: 'ben@example.org', password: 'longer secret' });
}, 60_000);

it('lets in others, and shuts them out, for whoever knows the password of the mailbox', async () => {
  const id = await bed.mailboxOf(bed.ann);
  const ann = await open(`/portal/mailbox?id=${id}`, bed.ann);
  const change = { change: 'people', person: 'ben@example.org' };
  await ann.submit({ ...change, 'mailbox-password': 'guess' });
  expect(ann.page).toContain('That is not the password of ann@example.org.');
  await ann.submit({ ...change, 'mailbox-password': 'ann-secret' });
  expect(ann.page).toMatch(/checked[^<]*ben@example.org/);

  const ben = await open('/portal/mail', { email: 'ben@example.org', password: 'longer secret' });
  await ben.submit({ add: id });
  expect(await mailboxesOf(bed.ben)).toEqual(['ben@example.org', 'ann@example.org']);
  await ann.submit({ change: 'people', 'mailbox-password': 'ann-secret' });
  expect(await mailboxesOf(bed.ben)).toEqual(['ben@example.org']);
  await ben.open(`/portal/mailbox?id=${id}`);
  expect(ben.address).toBe(`${bed.site}/portal/mail`);
});

it('takes a mailbox out of the mail of a person, who can add it again', async () => {
  const id = await bed.mailboxOf(bed.ann);
  const ann = await open(`/portal/mailbox?id=${id}`, bed.ann);
  await ann.submit({ change: 'take-out' });
  expect(await mailboxesOf(bed.ann)).toEqual([]);
  await ann.submit({ add: id });
  expect(await mailboxesOf(bed.ann)).toEqual(['ann@example.org']);
});

it('takes a new password for a mailbox once its server knows it', async () => {
  const id = await bed.mailboxOf(bed.ann);
  const ann = await open(`/portal/mailbox?id=${id}`, bed.ann);
  await bed.mail.changePassword('ann@example.org', 'renewed');
  const filters = async () => (await bed.ask(`GET /mail/${id}/sieve`, { as: bed.ann })).status;
  expect(await filters()).toBe(502);
  await ann.submit({ change: 'password', 'new-password': 'guess' });
  expect(ann.page).toContain('Check your username and password. (IMAP: ');
  await ann.submit({ change: 'password', 'new-password': 'renewed' });
  expect(ann.page).not.toContain('role="alert"');
  expect(await filters()).toBe(200);
});

it('lets no guest guess the password of the mailbox, whichever form they use', async () => {
  const ann = await open(`/portal/mailbox?id=${await bed.mailboxOf(bed.ann)}`, bed.ann);
  for (let count = 0; count < 10; count++) {
    await ann.submit({ change: 'people', 'mailbox-password': 'guess' });
  }
  await ann.submit({ change: 'password', 'new-password': 'renewed' });
  expect(ann.page).toContain('Too many wrong passwords');
});

it('speaks the language of the browser, or what the person has chosen in the client', async () => {
  const german = new FormBrowser(bed.site, { 'Accept-Language': 'de-AT,de;q=0.9,en;q=0.8' });
  await german.open('/portal/mail');
  expect(german.page).toContain('<html lang="de" dir="ltr">');
  await german.submit({ email: 'ann@example.org', password: 'guess' });
  expect(german.page).toContain('Die Adresse oder das Passwort ist falsch.');

  const hebrew = new FormBrowser(bed.site, { 'Accept-Language': 'en' });
  hebrew.cookie = 'quenby-language=he';
  await hebrew.open('/nothing');
  expect(hebrew.page).toContain('<html lang="he" dir="rtl">');
  expect(hebrew.page).toContain('אין כאן כלום');
});
