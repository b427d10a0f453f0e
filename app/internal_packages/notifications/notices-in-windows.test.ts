/*
 * Brings about real trouble in a running client and checks that the sidebar tells of it and falls
 * silent once it is over. All tests share one client, server and window, and run in the order
 * written. Each ends with an empty notice bar, on which the next relies. Trouble is made from
 * outside: through the test server's network and passwords, and through limits and signals on the
 * engine processes. That needs Linux, for /proc and prlimit.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, readdirSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startClientWithMail, type ClientWithMail } from '../../../testing/client-with-mail';
import { letter } from '../../../testing/engine-bed';
import { trialAccounts } from '../../../testing/trial/accounts';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const [{ email }] = trialAccounts;
/** By then the person has to know. */
const SOON = { timeout: 20_000 };

let running: ClientWithMail;
let page: Page;
beforeAll(async () => {
  running = await startClientWithMail({
    fill: server => server.deliver(email, letter('Lunch')),
  });
  page = running.page;
  page.setDefaultTimeout(30_000);
  // The first letter has to be on the page before anything is disturbed, which shows that syncing
  // works.
  await mail('Lunch').waitFor();
});
// If the start failed there is nothing to stop, and the first error should be the one that is
// seen.
afterAll(() => running?.stop());

const mail = (subject: string) => page.getByRole('option').filter({ hasText: subject });
/**
 * innerText leaves out what the styles hide, so this is what a person can read.
 */
const notice = () => page.locator('.notice-bar').innerText();
const press = (name: string) => page.locator('.notice-bar').getByRole('button', { name }).click();

/** The process ids of the engines, which are started for this test's configuration only. */
function engines(): number[] {
  const { configDir } = running.options;
  // A process can end between the listing and the reading, and not every entry of /proc is a
  // process. Both give an empty text, which matches neither filter.
  const read = (pid: string, name: string) => {
    try {
      return readFileSync(`/proc/${pid}/${name}`, 'utf8');
    } catch {
      return '';
    }
  };
  // Arguments in cmdline are separated by NUL, hence the \0 between the flag and its value. The
  // configuration folder in the environment tells these engines from those of other clients on the
  // computer.
  return readdirSync('/proc')
    .filter(pid => /--mode\0sync/.test(read(pid, 'cmdline')))
    .filter(pid => read(pid, 'environ').includes(`CONFIG_DIR_PATH=${configDir}`))
    .map(Number);
}

it('offers to open the mail links of other programs, until the person has answered', async () => {
  await expect.poll(notice, SOON).toContain('your default mail client?');
  await press('No');
  expect(await notice()).toBe('');
});

it('tells that a server is gone, until it is back', async () => {
  const { network } = running.server.imap;
  // The flag is set before the cut: an engine may try again at once and must then find the server
  // away.
  network.offline = true;
  network.cut();
  await expect.poll(notice, SOON).toContain('having connection issues');
  network.offline = false;
  // The empty bar alone would not prove that mail flows again; a letter that arrives does.
  running.server.deliver(email, letter('Dinner'));
  await press('Try now');
  await mail('Dinner').waitFor();
  await expect.poll(notice, SOON).toBe('');
});

it('tells that the disk is full, until there is room', async () => {
  // A limit on file size makes writes fail without filling the disk. The colon at the end sets the
  // soft limit only, so it can be raised again afterwards.
  const limit = (bytes: string) =>
    engines().forEach(pid => execFileSync('prlimit', [`--pid=${pid}`, `--fsize=${bytes}:`]));
  limit('1');
  running.server.deliver(email, letter('Breakfast'));
  await expect.poll(notice, SOON).toContain('your disk is full');
  limit('unlimited');
  await mail('Breakfast').waitFor();
  await expect.poll(notice, SOON).toBe('');
});

it('tells that a password is refused, and takes another', async () => {
  await running.server.changePassword(email, 'copper-beech');
  // A connection that is already signed in would not notice the new password. Cutting it forces
  // another sign-in.
  running.server.imap.network.cut();
  await expect.poll(notice, SOON).toContain(`Cannot authenticate with ${email}`);
  await press('Reconnect');
  const setup = await running.client.window('onboarding');
  const password = (group: string) => setup.getByRole('group', { name: group }).getByLabel('Pass');
  // Incoming and outgoing servers have separate password fields, and both need the new one.
  await password('Incoming').fill('copper-beech');
  await password('Outgoing').fill('copper-beech');
  await setup.keyboard.press('Enter');
  running.server.deliver(email, letter('Supper'));
  await mail('Supper').waitFor();
  await expect.poll(notice, SOON).toBe('');
});

it('tells that an engine has given up, and starts it again', async () => {
  const states = () =>
    page.evaluate(() => AppEnv.config.get('accounts').map((one: any) => one.syncState));
  // One kill is not enough, as a stopped engine may be started again. The engines are looked up
  // and killed anew until no account has the state "ok".
  while ((await states()).includes('ok')) {
    for (const pid of engines()) process.kill(pid, 'SIGKILL');
    await setTimeout(200);
  }
  await expect.poll(notice, SOON).toContain('Several of your accounts are having issues');
  await press('Check Again');
  await expect.poll(notice, SOON).toBe('');
  running.server.deliver(email, letter('Tea'));
  await mail('Tea').waitFor();
});
