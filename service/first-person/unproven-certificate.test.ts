/*
 * Tests mail servers whose certificate the service cannot prove, so that a person has to vouch for
 * it by its fingerprint. The first test does so while setting up the service, and checks that the
 * engine and the filters then work with it. The second needs the person and mailbox of the first:
 * it gives the server another certificate, and the trust has to be given anew in the portal.
 */
import { dirname } from 'node:path';
import { expect, it } from 'vitest';
import { makeCertificate } from '../../testing/mail-server/certificate';
import { FormBrowser, ServiceBed } from '../../testing/service-bed';

/** Nobody has told it of the mail server's certificate. */
const bed = new ServiceBed({ people: 'none', env: { NODE_EXTRA_CA_CERTS: '' } });

it('uses a mail server for whose certificate only the person vouches', async () => {
  const browser = new FormBrowser(bed.site);
  await browser.open(/http:\S+\/first\/\S+/.exec(bed.output)![0]);
  const { imap, smtp } = bed.mail;
  // One server is reached by STARTTLS and the other by TLS from the start, so both ways have to
  // accept the confirmed certificate.
  const typed = {
    email: 'ann@example.org',
    password: 'for the service',
    'mailbox-password': 'ann-secret',
    imap: `starttls://${imap.host}:${imap.port}`,
    smtp: `tls://${smtp.host}:${smtp.tlsPort}`,
  };
  await browser.submit(typed);
  expect(browser.page).toContain('Certificate Error (IMAP: ');
  // 31 pairs with a colon and one without make 32 bytes, the length of a SHA-256 fingerprint.
  const [fingerprint] = /(?:[0-9A-F]{2}:){31}[0-9A-F]{2}/.exec(browser.page)!;
  expect(browser.page).not.toContain('ann-secret');
  // A filled field is not enough: with its first pair replaced, the fingerprint must not count as
  // consent.
  await browser.submit({ ...typed, 'trusted-certificate': fingerprint.replace(/^../, '00') });
  expect(browser.page).toContain('Certificate Error (IMAP: ');
  await browser.submit({ ...typed, 'trusted-certificate': fingerprint });
  expect(browser.address).toBe(`${bed.site}/#sign-in`);

  const ann = await bed.signIn({ email: 'ann@example.org', password: 'for the service' });
  const id = await bed.mailboxOf(ann);
  const news = await bed.stream(ann);
  // Setting up was one connection. This mail has to come through the engine's own, and the request
  // for the filters below needs the trust as well.
  bed.mail.deliver('ann@example.org', 'From: ben@example.org\r\nSubject: Hello\r\n\r\nAnn\r\n');
  await news.object('Message', ({ subject }) => subject === 'Hello');
  expect((await bed.ask(`GET /mail/${id}/sieve`, { as: ann })).status).toBe(200);
}, 120_000);

it('shows the next certificate of that server, and trusts it only when the person does', async () => {
  const ann = await bed.signIn({ email: 'ann@example.org', password: 'for the service' });
  const id = await bed.mailboxOf(ann);
  const reader = await bed.stream(ann);
  // One pair for each state that the stream has told so far; the last is the present one.
  const states = () =>
    reader.lines
      .filter(({ modelClass }) => modelClass === 'ProcessState')
      .map(({ modelJSONs: [state] }) => [state.connectionError, state.isCertificateRefused]);
  // Replaces the certificate in the server's folder and restarts it, so that the fingerprint
  // trusted before no longer fits.
  makeCertificate(dirname(bed.mail.certificateFile), [bed.mail.imap.host]);
  await bed.mail.restart();
  await expect.poll(() => states().at(-1), { timeout: 60_000 }).toEqual([true, true]);

  const browser = new FormBrowser(bed.site);
  await browser.open(`/portal/mailbox?id=${id}`);
  // The portal asks for a sign-in first. The page after it already shows the new fingerprint.
  await browser.submit({ email: ann.email, password: ann.password });
  const [fingerprint] = /(?:[0-9A-F]{2}:){31}[0-9A-F]{2}/.exec(browser.page)!;
  // The password stays the same: this form is used here only to hand over the fingerprint.
  const change = { change: 'password', 'new-password': 'ann-secret' };
  await browser.submit(change);
  expect(browser.page).toContain('Certificate Error (IMAP: ');
  await browser.submit({ ...change, 'trusted-certificate': fingerprint });
  expect(browser.page).not.toContain('Certificate Error');
  // The engine has to connect again by itself, without a restart of the service.
  await expect.poll(() => states().at(-1), { timeout: 60_000 }).toEqual([false, false]);
  reader.close();
}, 120_000);
