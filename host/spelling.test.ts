import { mkdtemp, readFile, readdir, readlink, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../testing/display';
import { startTestHost, type TestHost, type TestWindow } from '../testing/test-host';
import type { Windows } from './windows';
import { lendDictionaries, presentLanguages } from './spelling-dictionaries';

// Chromium writes its settings down when some time has passed.
vi.setConfig({ testTimeout: 60_000 });
const patiently = { timeout: 30_000 };

let display: TestDisplay;
let test: TestHost;
let window: TestWindow;

beforeAll(async () => {
  display = await startDisplay();
  test = await startTestHost(display.name);
  window = await test.open();
  window.window.show();
});
afterAll(async () => {
  await test.stop();
  await display.stop();
});

const ask = (...args: string[]) =>
  window.page.evaluate(`quenbyHost.invoke(...${JSON.stringify(args)})`);
const inProfile = (name: string) =>
  readFile(join(test.configDirPath, 'browser', 'Default', name), 'utf8');

it('changes language and learns words while the program runs, behind the window', async () => {
  await expect.poll(() => window.window.state.isFocused).toBe(true);
  await Promise.all([
    ask('spelling:check-language', 'fr'),
    ask('spelling:learn-word', 'Kestova'),
    ask('spelling:learn-word', "l'Umbrine"),
    ask('spelling:unlearn-word', 'Kestova'),
  ]);
  await expect
    .poll(
      async () => JSON.parse(await inProfile('Preferences')).spellcheck?.dictionaries,
      patiently,
    )
    .toEqual(['fr']);
  const words = await inProfile('Custom Dictionary.txt');
  expect(words).toContain("l'Umbrine\n");
  expect(words).not.toContain('Kestova');
  expect(window.window.state.isFocused).toBe(true);
});

it('keeps what is typed from going to the maker of Chromium when its menu has turned that on', async () => {
  await ask('spelling:check-language', 'fr');
  const isSent = async () =>
    JSON.parse(await inProfile('Preferences')).spellcheck?.use_spelling_service;
  const { started } = test.host as unknown as { readonly started: Windows };
  const settings = await started.openHidden('chrome://settings/languages');
  await expect.poll(() => settings.evaluate('Boolean(chrome.settingsPrivate)')).toBe(true);
  await settings.evaluate(
    `chrome.settingsPrivate.setPref('spellcheck.use_spelling_service', true)`,
  );
  await expect.poll(isSent, patiently).toBe(true);
  await expect.poll(isSent, patiently).toBe(false);
});

it('lends Chromium the dictionaries of the system, by the names that it looks for', async () => {
  const [system, profile] = await Promise.all(
    ['system', 'profile'].map(name => mkdtemp(join(tmpdir(), `quenby-${name}-`))),
  );
  for (const name of ['de_DE.bdic', 'en_GB.bdic', 'README'])
    await writeFile(join(system!, name), '');
  for (const _ of ['first start', 'second start']) await lendDictionaries(profile!, system);
  const folder = join(profile!, 'Dictionaries');
  expect((await readdir(folder)).sort()).toEqual(['de-DE-3-0.bdic', 'en-GB-10-2.bdic']);
  expect((await presentLanguages(profile!)).toSorted()).toEqual(['de', 'de-DE', 'en', 'en-GB']);
  expect(await readlink(join(folder, 'de-DE-3-0.bdic'))).toBe(join(system!, 'de_DE.bdic'));
  await Promise.all([system, profile].map(path => rm(path!, { recursive: true })));
});
