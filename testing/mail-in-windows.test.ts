import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { buildClient, startClient, type BuiltClient, type Client } from './client';
import { startDisplay, type TestDisplay } from './display';
import { letter } from './engine-bed';
import { startMailServer, type MailServer } from './mail-server';
import { logIn } from './mail-server/log-in';
import { startSessionBus, type SessionBus } from './session-bus';
import { setUpAccounts, trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 60_000 });

const [{ email }] = trialAccounts;

let program: BuiltClient;
let display: TestDisplay;
let bus: SessionBus;
let server: MailServer;
let configDir: string;
let client: Client;

beforeAll(async () => {
  [program, display, bus, server, configDir] = await Promise.all([
    buildClient(fileURLToPath(new URL('packages', import.meta.url))),
    startDisplay(),
    startSessionBus(),
    startMailServer({ accounts: trialAccounts }),
    mkdtemp(join(tmpdir(), 'quenby-')),
  ]);
  for (const subject of ['Lunch', 'Minutes']) server.deliver(email, letter(subject));
  await setUpAccounts(configDir, server);
  client = await startClient({
    program: program.path,
    configDir,
    env: { DISPLAY: display.name, ...bus.env },
  });
});
afterAll(async () => {
  await client?.stop();
  await Promise.all([program.remove(), display.stop(), bus.stop(), server.stop()]);
  await rm(configDir, { recursive: true, force: true, maxRetries: 5 });
});

/** As another mail program finds it on the server. */
async function subjectsOnServer(folder: string): Promise<string[]> {
  const connection = await logIn(server);
  try {
    await connection.mailboxOpen(folder);
    const messages = await connection.fetchAll('1:*', { envelope: true });
    return messages.map(({ envelope }) => envelope!.subject!).sort();
  } finally {
    await connection.logout();
  }
}

const patiently = { timeout: 20_000 };
const subjectsIn = (page: Page) => page.getByRole('listitem').allTextContents();

it('lists the inbox live, and archives and undoes on the server too', async () => {
  const page = await client.window('default');
  const shown = () => subjectsIn(page).then(all => all.map(each => each.replace('Archive', '')));
  await expect.poll(shown, patiently).toEqual(['Minutes', 'Lunch']);
  server.deliver(email, letter('Invitation'));
  await expect.poll(shown, patiently).toEqual(['Invitation', 'Minutes', 'Lunch']);

  const row = page.getByRole('listitem').filter({ hasText: 'Minutes' });
  await row.getByRole('button', { name: 'Archive' }).click();
  expect(await shown()).toEqual(['Invitation', 'Lunch']);
  await expect.poll(() => subjectsOnServer('Archive'), patiently).toEqual(['Minutes']);

  await page.keyboard.press('Control+z');
  await expect.poll(shown, patiently).toEqual(['Invitation', 'Minutes', 'Lunch']);
  await expect
    .poll(() => subjectsOnServer('INBOX'), patiently)
    .toEqual(['Invitation', 'Lunch', 'Minutes']);
});
