import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';
import type { Client } from '../../../testing/client';
import type {} from '../../src/global/app-env';

vi.setConfig({ testTimeout: 90_000, hookTimeout: 120_000 });

let bed: ClientBed;
let client: Client;
let page: Page;

/** On a server that does not answer. */
const account = (id: string, more: object = {}) => ({
  __cls: 'Account',
  id,
  name: 'Nora Lind',
  emailAddress: `${id}@example.org`,
  provider: 'imap',
  settings: { imap_host: '127.0.0.1', imap_port: 9, smtp_host: '127.0.0.1', smtp_port: 9 },
  ...more,
});

beforeAll(async () => {
  bed = await makeClientBed();
  const accounts = [account('ann'), account('ben'), account('cat', { syncState: 'invalid' })];
  await writeFile(join(bed.configDir, 'config.json'), JSON.stringify({ '*': { accounts } }));
  client = await bed.start();
  page = await client.window('default');
  page.setDefaultTimeout(20_000);
  await page.locator('.thread-list').waitFor();
});
afterAll(() => bed?.remove());

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const setting = (key: string) => page.evaluate(name => AppEnv.config.get(name), key);
const stored = async (id: string) =>
  ((await setting('accounts')) as { id: string }[]).find(one => one.id === id)!;
const content = () => page.locator('.preferences-content');
const button = (name: string) => content().getByRole('button', { name, exact: true });
const openTab = (name: string) => page.getByRole('tab', { name, exact: true }).click();
/** As the window does in which accounts are set up. */
const saveInOtherWindow = (change: string) =>
  page.evaluate(source => {
    const { config } = AppEnv;
    config.set('accounts', new Function('accounts', `return ${source}`)(config.get('accounts')));
    config.set('accountsVersion', (config.get('accountsVersion') || 0) + 100);
  }, change);

it('puts accounts in order and names them by keys alone', async () => {
  await press('Control+,');
  await content().waitFor();
  await press('Shift+Tab', 'ArrowDown', 'Tab');
  await press('ArrowDown', 'Alt+ArrowUp');
  const ids = async () => ((await setting('accounts')) as { id: string }[]).map(({ id }) => id);
  await expect.poll(ids).toEqual(['ben', 'ann', 'cat']);

  const label = content().getByLabel('Account Label');
  expect(await label.inputValue()).toBe('ben@example.org');
  await press('Tab', 'Tab', 'Tab', 'Control+a');
  await page.keyboard.type('Wor');
  // Its engine may report at any moment, and make the list anew.
  await saveInOtherWindow("accounts.map(one => ({ ...one, name: 'N. Lind' }))");
  await expect.poll(() => content().getByLabel('Sender Name').inputValue()).toBe('N. Lind');
  await page.keyboard.type('k');
  await press('Tab');
  await expect.poll(() => stored('ben')).toMatchObject({ label: 'Work', name: 'N. Lind' });
});

it('keeps the default sender in step with the aliases', async () => {
  const aliases = content().locator('.aliases');
  await aliases.getByRole('button', { name: 'Add' }).press('Enter');
  await page.keyboard.type('sales@example.org');
  await press('Enter');
  const [first, second] = ['N. Lind <sales@example.org>', 'Sales <sales@example.org>'];
  await content().getByLabel('Default for new messages:').selectOption(first!);
  await expect.poll(() => stored('ben')).toMatchObject({ aliases: [first], defaultAlias: first });

  await aliases.focus();
  await press('ArrowDown', 'Enter', 'Control+a');
  await page.keyboard.type(second!);
  await press('Enter');
  await expect.poll(() => stored('ben')).toMatchObject({ aliases: [second], defaultAlias: second });
  await aliases.getByRole('button', { name: 'Delete' }).press('Space');
  await expect.poll(() => stored('ben')).toMatchObject({ aliases: [], defaultAlias: null });
});

it('chooses the mailboxes of the unified inbox', async () => {
  const press = async (id: string) => {
    await page.locator(`#unified-acct-${id}`).click();
    return setting('core.workspace.unifiedAccountIds');
  };
  expect(await press('cat')).toEqual(['ben', 'ann']);
  expect(await press('ann')).toEqual(['ben']);
  expect(await press('cat')).toEqual(['ben', 'cat']);
  expect(await press('ann')).toEqual([]);
});

it('tells what is wrong with an account, and leads to its settings', async () => {
  await content().locator('.account-list').focus();
  await press('ArrowDown', 'ArrowDown');
  await content().getByText('can no longer authenticate with cat@example.org').waitFor();
  await button('Error Details...').click();
  const report = await client.page(url => url.pathname.includes('error-details-cat'));
  expect(await report.locator('body').innerText()).toContain('Account State: invalid');

  await button('Reconnect').click();
  const setup = await client.window('onboarding');
  const incoming = setup.getByRole('group', { name: 'Incoming Mail' });
  await expect.poll(() => incoming.getByLabel('Server:').inputValue()).toBe('127.0.0.1');
  await setup.close();
});

it('makes groups, which new accounts can join', async () => {
  await openTab('Account Groups');
  await press('Enter');
  await page.getByLabel('Group name').fill(' Work ');
  await press('Enter');
  await content().getByRole('heading', { name: 'Work' }).waitFor();
  await content().getByLabel('Search accounts...').fill('ANN');
  await content().getByLabel('Select All').check();
  await expect
    .poll(() => setting('accountGroups'))
    .toMatchObject([{ name: 'Work', accountIds: ['ann'] }]);

  await openTab('Accounts');
  await content().locator('.account-list').getByRole('button', { name: 'Add' }).click();
  await page.getByRole('button', { name: 'Add to Group' }).click();
  await client.window('onboarding');
  await saveInOtherWindow(
    "[...accounts, { ...accounts[0], id: 'dan', emailAddress: 'dan@example.org' }]",
  );
  await expect.poll(() => setting('accountGroups')).toMatchObject([{ accountIds: ['ann', 'dan'] }]);

  await openTab('Account Groups');
  await button('Delete').press('Enter');
  await page.getByText('delete the group "Work"?').waitFor();
  await press('Shift+Tab', 'Enter');
  await content().getByText('No groups yet.').waitFor();
  // The button has gone, and the next key is not for the mail below.
  expect(await page.evaluate(() => document.activeElement!.className)).toContain('preferences');
});
