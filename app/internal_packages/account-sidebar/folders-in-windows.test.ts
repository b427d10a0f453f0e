import { mkdir, mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startClientWithMail, type ClientWithMail } from '../../../testing/client-with-mail';
import { letter } from '../../../testing/engine-bed';
import type { MailServer } from '../../../testing/mail-server';
import { logIn } from '../../../testing/mail-server/log-in';
import { trialAccounts } from '../../../testing/trial/accounts';

vi.setConfig({ testTimeout: 60_000 });

const [, { email: otherEmail }] = trialAccounts;

let running: ClientWithMail;
let server: MailServer;
let page: Page;
/** Of the person. */
let home: string;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'quenby-home-'));
  await mkdir(join(home, 'Documents'));
  running = await startClientWithMail({
    env: { HOME: home },
    async fill(filled, email) {
      server = filled;
      for (const subject of ['Lunch', 'Minutes', 'Plans']) server.deliver(email, letter(subject));
      server.deliver(otherEmail, letter('Report'));
      await onServer(async connection => void (await connection.mailboxCreate('Projects')));
    },
  });
  ({ page } = running);
  page.setDefaultTimeout(20_000);
});
afterAll(async () => {
  await running?.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 5 });
});

/** As another mail program sees it. */
async function onServer<Result>(
  work: (connection: Awaited<ReturnType<typeof logIn>>) => Promise<Result>,
): Promise<Result> {
  const connection = await logIn(server);
  try {
    return await work(connection);
  } finally {
    await connection.logout();
  }
}

const foldersOnServer = () =>
  onServer(async connection => (await connection.list()).map(({ path }) => path));
const subjectsOnServer = (folder: string) =>
  onServer(async connection => {
    await connection.mailboxOpen(folder);
    const messages = await connection.fetchAll('1:*', { envelope: true });
    return messages.map(({ envelope }) => envelope!.subject!).sort();
  });

const patiently = { timeout: 20_000 };
const sidebar = () => page.getByRole('navigation', { name: 'Mailboxes' });
/** The row of an entry, without those below it. */
const entry = (name: string) =>
  sidebar()
    .locator('.item')
    .filter({ has: page.getByText(name, { exact: true }) });
const conversation = (subject: string) => page.getByRole('option').filter({ hasText: subject });
const subjects = () =>
  page
    .getByRole('option')
    .allInnerTexts()
    .then(rows => rows.map(text => /Lunch|Minutes|Plans|Report/.exec(text)?.[0]).sort());

it('shows the inboxes together with their unread mail, and each account alone', async () => {
  await expect.poll(subjects, patiently).toEqual(['Lunch', 'Minutes', 'Plans', 'Report']);
  const count = () => entry('Inbox').first().locator('.item-count-box').innerText();
  await expect.poll(count, patiently).toBe('4');
  await page.keyboard.press('Control+2');
  await expect.poll(subjects, patiently).toEqual(['Lunch', 'Minutes', 'Plans']);
  await expect.poll(count, patiently).toBe('3');
});

it('files conversations that are dropped on a folder, and the counts follow', async () => {
  await conversation('Lunch').dragTo(entry('Projects'));
  await expect.poll(subjects, patiently).toEqual(['Minutes', 'Plans']);
  await expect.poll(() => subjectsOnServer('Projects'), patiently).toEqual(['Lunch']);
  await expect
    .poll(() => entry('Inbox').locator('.item-count-box').innerText(), patiently)
    .toBe('2');
  await entry('Projects').click();
  await expect.poll(subjects, patiently).toEqual(['Lunch']);
});

it('goes back to the inbox when another program deletes the open folder', async () => {
  await onServer(async connection => void (await connection.mailboxDelete('Projects')));
  await page.keyboard.press('F5');
  await expect.poll(() => entry('Projects').count(), patiently).toBe(0);
  await expect.poll(subjects, patiently).toEqual(['Minutes', 'Plans']);
});

it('makes, renames and deletes folders on the server', async () => {
  const call = async (name: string) => {
    await sidebar().locator('input:focus').fill(name);
    await page.keyboard.press('Enter');
  };
  await sidebar().getByText('Folders', { exact: true }).hover();
  await page.getByRole('button', { name: 'Add item to Folders' }).click();
  await call('Trips');
  await entry('Trips').waitFor();
  expect(await foldersOnServer()).toContain('Trips');

  await entry('Trips').click();
  await entry('Trips').dblclick();
  await call('Reisen & Züge');
  await entry('Reisen & Züge').waitFor();
  expect(await foldersOnServer()).toContain('Reisen & Züge');
  // The person is still where they were.
  await expect.poll(() => entry('Reisen & Züge').getAttribute('class')).toContain('selected');

  const choose = async (folder: string, name: string) => {
    await entry(folder).click({ button: 'right' });
    await page.getByRole('menuitem', { name }).click();
  };
  await choose('Reisen & Züge', 'New Subfolder');
  await call('2027');
  await expect.poll(foldersOnServer, patiently).toContain('Reisen & Züge/2027');
  await entry('2027').waitFor();

  await entry('Reisen & Züge').dblclick();
  await call('Reisen');
  await entry('Reisen').waitFor();
  // It is still open.
  await entry('2027').waitFor();

  await choose('Reisen', 'Delete Folder');
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => entry('Reisen').count(), patiently).toBe(0);
  expect((await foldersOnServer()).join()).not.toContain('Reisen');
});

it('moves a conversation into a folder that the person makes by its name', async () => {
  await entry('Inbox').click();
  await conversation('Minutes').locator('.checkmark').click();
  await page.keyboard.press('v');
  const field = page.getByPlaceholder('Move to Folder');
  await field.fill('Archive of 2026');
  await field.press('Enter');
  await expect
    .poll(() => subjectsOnServer('Archive of 2026').catch(() => []), patiently)
    .toEqual(['Minutes']);
  await expect.poll(subjects, patiently).toEqual(['Plans']);
});

it('exports a folder as one file, and leaves nothing else beside it', async () => {
  await page.keyboard.press('Control+2');
  await entry('Inbox').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Export folder as .mbox file...' }).click();
  const chooser = await running.client.page(({ pathname }) => pathname.startsWith('/dialog'));
  await chooser.locator('aside').getByText('Documents').click();
  await chooser.getByText('Export', { exact: true }).click();
  const documents = join(home, 'Documents');
  await expect.poll(() => readdir(documents), patiently).toEqual(['Inbox.mbox']);
  const text = await readFile(join(documents, 'Inbox.mbox'), 'utf8');
  expect(text.match(/^From /gm)).toHaveLength((await subjectsOnServer('INBOX')).length);
});
