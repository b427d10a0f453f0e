import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import { trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 90_000, hookTimeout: 120_000 });

const [{ email }] = trialAccounts;
const patiently = { timeout: 60_000 };

let running: ClientWithMail;
let page: Page;
beforeAll(async () => {
  const yesterday = new Date(Date.now() - 86_400_000).toUTCString();
  const headers = (from: string, to: string) => [
    `From: ${from}`,
    `To: ${to}`,
    `Date: ${yesterday}`,
  ];
  running = await startClientWithMail({
    fill(server) {
      const received = headers('ben@example.org', email);
      for (const subject of ['Lunch', 'Picnic', 'Harvest']) {
        server.deliver(email, letter(subject, { headers: received }));
      }
      server.deliver(
        email,
        letter('Choir', { headers: headers(email, 'ben@example.org') }),
        'Sent',
      );
    },
  });
  ({ page } = running);
  await page.getByText('Picnic', { exact: true }).first().waitFor(patiently);
  // The figures are of the mail that is here when the view opens.
  await page.getByText('Sent', { exact: true }).first().click();
  await page.getByText('Choir', { exact: true }).first().waitFor(patiently);
});
afterAll(async () => {
  await running?.stop();
});

it('is there for people who are signed in, with the figures of their mail', async () => {
  const view = page.getByText('Activity', { exact: true });
  expect(await view.count()).toBe(0);
  await page.evaluate(() => AppEnv.config.set('identity', { id: 'nora' }));

  await page.getByTitle('View activity').click(patiently);
  await page.getByText('Enable read receipts').waitFor();
  await page.keyboard.press('Escape');

  await view.first().click();
  const figures = page.locator('.activity-sections .metric .figure');
  await expect
    .poll(() => figures.allTextContents(), patiently)
    .toEqual(['3', '1', '0%', '0%', '0%']);
  expect(await page.locator('.activity-dashboard .account').textContent()).toBe('All Accounts');
});
