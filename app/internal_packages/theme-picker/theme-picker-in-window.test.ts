import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';
import type {} from '../../src/global/app-env';

vi.setConfig({ testTimeout: 60_000 });

let bed: ClientBed;
let page: Page;

beforeAll(async () => {
  bed = await makeClientBed();
  const client = await bed.start();
  page = await client.window('default');
  page.setDefaultTimeout(20_000);
  await page.waitForFunction(() => AppEnv.packages.isPackageActive('theme-picker'));
});
afterAll(() => bed?.remove());

/** As somebody does who writes a theme while the program runs. */
async function putThemeIntoFolder(name: string, colors: string) {
  const folder = join(bed.configDir, 'packages', name);
  await mkdir(join(folder, 'styles'), { recursive: true });
  const manifest = { name, displayName: `<b>${name}</b>`, theme: 'ui', engines: { quenby: '*' } };
  await writeFile(join(folder, 'package.json'), JSON.stringify(manifest));
  await writeFile(join(folder, 'styles', 'theme-colors.less'), colors);
}

const openPicker = () =>
  page.evaluate(() => AppEnv.commands.dispatch('window:launch-theme-picker'));
const themes = () => page.getByRole('toolbar', { name: 'Themes' }).getByRole('button');
const activeThemes = () =>
  page
    .locator('.theme-options [aria-pressed="true"]')
    .evaluateAll(options => options.map(({ ariaLabel }) => ariaLabel));

it('shows every theme in its own colours, also those that were added just now', async () => {
  await putThemeIntoFolder('rose', `@import 'base/theme-colors'; @canvas: rgb(255, 0, 120);`);
  await putThemeIntoFolder('broken', '@canvas: ;;}');
  await openPicker();
  await expect.poll(() => themes().count()).toBe(9);
  const shown = await themes().evaluateAll(options =>
    options.map(option => {
      const inner = option.querySelector('iframe')!.contentDocument!;
      const card = inner.querySelector('.theme-option')!;
      return `${card.querySelector('.name')!.textContent} ${getComputedStyle(card).backgroundColor}`;
    }),
  );
  expect(shown).toEqual([
    'Automatic rgb(250, 249, 247)',
    'Light rgb(250, 249, 247)',
    'Dark rgb(27, 28, 33)',
    'Darkside rgb(16, 16, 18)',
    'Taiga rgb(245, 248, 245)',
    'Ubuntu rgb(250, 246, 244)',
    'Less Is More rgb(255, 255, 255)',
    '<b>broken</b> rgb(250, 249, 247)',
    '<b>rose</b> rgb(255, 0, 120)',
  ]);
});

it('applies a theme by key, and the themes between which the automatic one changes', async () => {
  await page.keyboard.press('Escape');
  await openPicker();
  await expect.poll(activeThemes).toEqual(['Automatic']);
  await page.getByLabel('When light').selectOption('Taiga');
  const bodyClass = () => page.evaluate(() => document.body.className);
  await expect.poll(bodyClass).toContain('theme-ui-taiga');

  await themes().first().focus();
  for (const key of ['ArrowRight', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
  await expect.poll(bodyClass).toContain('theme-ui-dark');
  expect(await activeThemes()).toEqual(['Dark']);
  expect(await page.getByLabel('When light').count()).toBe(0);
});
