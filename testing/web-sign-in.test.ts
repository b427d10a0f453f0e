import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ServiceBed } from './service-bed';
import { WebBrowser } from './web-client';

// Each begins with a browser that has never seen the client.
vi.setConfig({ testTimeout: 60_000 });

const bed = new ServiceBed({ site: true });
const cara = { email: 'cara@example.com', password: 'paper boat' };

let browser: WebBrowser;
beforeEach(async () => void (browser = await WebBrowser.open(bed.site)));
afterEach(() => browser?.close());

const status = (page: Page) => page.locator('#status');
const workspace = (page: Page) => page.locator('quenby-workspace .account-sidebar');

it('signs a person in, shows their inbox, and knows them when the page loads again', async () => {
  bed.mail.deliver(
    bed.ann.email,
    'From: Dora <dora@example.com>\r\nSubject: Lunch?\r\n\r\nAt one.',
  );
  const elsewhere: string[] = [];
  browser.context.on('request', request => {
    const { origin, protocol } = new URL(request.url());
    if (protocol.startsWith('http') && origin !== bed.site) elsewhere.push(request.url());
  });
  const page = await browser.openPage('/?note=1');
  await browser.signIn(page, bed.ann);
  const inbox = page.locator('.thread-list');
  await inbox.getByText('Lunch?').waitFor();
  expect(new URL(page.url()).search).toBe('?note=1');
  await page.reload();
  await inbox.getByText('Lunch?').waitFor();
  expect({ elsewhere, complaints: browser.complaints }).toEqual({ elsewhere: [], complaints: [] });
});

it('signs in with a double click, tells why nobody was signed in, and lets them try again', async () => {
  const page = await browser.openPage();
  await page.getByRole('button', { name: 'Sign in with Kestova' }).click();
  await page.getByLabel('E-mail address').fill(bed.ann.email);
  await page.getByLabel('Password').fill(bed.ann.password);
  // Once it is answered, the service takes no form of this page any more.
  let sent = 0;
  await page.route('**/portal/sign-in', async route => {
    sent++;
    await page.waitForTimeout(300);
    await route.continue();
  });
  const button = (await page.getByRole('button', { name: 'Sign in' }).boundingBox())!;
  for (let click = 0; click < 2; click++) {
    await page.mouse.click(button.x + 9, button.y + 9);
    await page.waitForTimeout(150);
  }
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('alert').getByText('Sign-in was cancelled.').waitFor();
  expect(sent).toBe(1);
  await page.goto(`${bed.site}/auth/callback?code=x&state=y`);
  await page.getByText('That sign-in link has expired').waitFor();
  await page.reload();
  await page.getByText('That sign-in link has expired').waitFor({ state: 'hidden' });
  expect(await page.getByRole('button', { name: 'Sign in with Kestova' }).isEnabled()).toBe(true);
});

it('greets people in the language that was chosen here last', async () => {
  const cookie = { name: 'quenby-language', value: 'de', url: bed.site };
  await browser.context.addCookies([cookie]);
  const page = await browser.openPage();
  await page.getByRole('button', { name: 'Mit Kestova anmelden' }).waitFor();
});

it('begins in a browser that names its language in a way of its own', async () => {
  await browser.context.addInitScript(() =>
    Object.defineProperty(Navigator.prototype, 'language', { value: 'de-AT@posix' }),
  );
  const page = await browser.openPage();
  await page.getByRole('button', { name: 'Mit Kestova anmelden' }).waitFor();
});

it('goes on in the tab that the person chooses', async () => {
  const first = await browser.openPage();
  await browser.signIn(first, bed.ann);
  await workspace(first).waitFor();
  const second = await browser.openPage();
  await second.getByText('Quenby is open in another tab.').waitFor();
  await second.getByRole('button', { name: 'Use here' }).click();
  await workspace(second).waitFor();
  await first.getByText('Quenby was opened in another tab.').waitFor();
  await first.getByRole('button', { name: 'Use here' }).click();
  await first.getByText('Quenby is open in another tab.').waitFor();
});

it('offers mailboxes to somebody who has none', async () => {
  await bed.run(['person', cara.email], cara.password);
  const page = await browser.openPage();
  await browser.signIn(page, cara);
  await page.getByText('No mailboxes yet.').waitFor();
  await bed.run(['mailbox', bed.ann.email, '--for', cara.email], bed.ann.password);
  await page.getByRole('button', { name: 'Check again' }).click();
  await page.getByRole('button', { name: `Add ${bed.ann.email}` }).click();
  await workspace(page).waitFor();
});

it('begins with the sign-in when the session was ended elsewhere', async () => {
  const page = await browser.openPage();
  await browser.signIn(page, bed.ben);
  await workspace(page).waitFor();
  const token = await page.evaluate(() => JSON.parse(localStorage['quenby.identity']).token);
  await bed.request('POST /v1/auth/logout-all', { as: { ...bed.ben, token } });
  await page.reload();
  await page.getByRole('button', { name: 'Sign in with Kestova' }).waitFor();
  expect(await status(page).textContent()).toContain('You were signed out');
});

it('asks for the password again, also when the service could not be told of the sign-out', async () => {
  const page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await workspace(page).waitFor();
  await page.route('**/v1/auth/logout', route => route.abort());
  await page.locator('.app-bar-avatar').click();
  await page.getByRole('menuitem', { name: 'Sign Out', exact: true }).click();
  const signIn = page.getByRole('button', { name: 'Sign in with Kestova' });
  await signIn.waitFor();
  await page.unroute('**/v1/auth/logout');
  await signIn.click();
  await page.getByLabel('Password').waitFor();
});
