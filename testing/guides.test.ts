import { appendFile, chmod, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 240_000 });

let running: ClientWithMail;
let folder: string;

beforeAll(async () => {
  // In the place of the person's browser.
  folder = await mkdtemp(join(tmpdir(), 'quenby-opened-'));
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\ncp "$1" '${folder}/opened'\n`);
  await chmod(join(folder, 'xdg-open'), 0o700);
  running = await startClientWithMail({
    fill: (server, email) =>
      server.deliver(email, letter('A story', { text: 'word '.repeat(500) })),
    packages: await packagesInGuide(),
    env: { PATH: `${folder}${delimiter}${process.env.PATH}` },
  });
});
afterAll(async () => {
  await running?.stop();
  await rm(folder, { recursive: true });
});

/** The texts of all files that the guide shows, as somebody would copy them. */
async function packagesInGuide() {
  const guide = await readFile('docs/plugins.md', 'utf8');
  const packages: Record<string, Record<string, string>> = {};
  for (const [, name, file, text] of guide.matchAll(/^`([\w-]+)\/(.+)`\n\n```\w+\n([^]*?)^```/gm)) {
    (packages[name!] ??= {})[file!] = text!;
  }
  return packages;
}

it('proposes keys that are free', async () => {
  const guide = await readFile('docs/plugins.md', 'utf8');
  const keys = [...guide.matchAll(/": "(mod\+[^"]+)"/g)].map(([, key]) => key!);
  expect(keys).toHaveLength(1);
  for (const file of await readdir('app/keymaps', { recursive: true })) {
    if (!file.endsWith('.json')) continue;
    const present = await readFile(join('app/keymaps', file), 'utf8');
    for (const key of keys) expect(present, file).not.toContain(`"${key}"`);
  }
});

it('shows a plug-in and a theme that work', async () => {
  const { page } = running;
  await page.getByText('A story').first().click();
  const time = page.locator('.message-header-status .reading-time');
  expect(await time.innerText()).toBe('3 min');

  await page.evaluate(() => AppEnv.themes.setActiveTheme('rose'));
  const paper = () =>
    page.evaluate(() => getComputedStyle(document.querySelector('.sheet')!).backgroundColor);
  await expect.poll(paper).toBe('rgb(255, 240, 243)');
});

it.each([
  ['Developer', 'Create a Plugin...', '<h2>A complete plug-in</h2>'],
  ['Help', 'Quenby Help', '<a href="first-steps.html">'],
  ['Help', 'Getting Started Guide', '<h1>First steps</h1>'],
])('"%s > %s" opens its page', async (menu, name, text) => {
  const { page } = running;
  await page.getByTitle('Application menu').last().click();
  await page.getByRole('menuitem', { name: menu }).click();
  await page.getByRole('menuitem', { name }).click();
  const opened = () => readFile(join(folder, 'opened'), 'utf8').catch(() => '');
  await expect.poll(opened).toContain(text);
});

it('stays usable with a mistake in a theme, and goes back to its own', async () => {
  await running.page.evaluate(() => {
    AppEnv.config.set('core.theme', '');
    AppEnv.themes.setLightTheme('rose');
  });
  const { configDir } = running.options;
  const colors = join(configDir, 'packages', 'rose', 'styles', 'theme-colors.less');
  await appendFile(colors, '@paper: @white;');
  const page = await running.restart();
  const reset = page.getByRole('button', { name: 'Reset Theme' });
  await reset.waitFor();
  const frame = page.locator('.account-sidebar').first();
  expect((await frame.boundingBox())!.width).toBeLessThan(400);
  await reset.click();
  await expect
    .poll(() => page.evaluate(() => AppEnv.themes.getActiveTheme().name))
    .toBe('ui-light');
});
