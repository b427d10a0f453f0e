/*
 * Checks spelling in a running Chromium, from a page's request down to the files in the profile,
 * and then the lending of dictionaries on plain folders. The tests before the last share one host,
 * window and profile, so their order counts: the first expects that no language has been chosen
 * yet. Results are polled because Chromium writes its files late.
 */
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

/**
 * Arguments travel as JSON inside the script, so a word with an apostrophe such as "l'Umbrine"
 * arrives unharmed.
 */
const ask = (...args: string[]) =>
  window.page.evaluate(`quenbyHost.invoke(...${JSON.stringify(args)})`);
const inProfile = (name: string) =>
  readFile(join(test.configDirPath, 'browser', 'Default', name), 'utf8');

/** Chromium's own, which know more than it tells the host. */
async function openSettings() {
  const { started } = test.host as unknown as { readonly started: Windows };
  const settings = await started.openHidden('chrome://settings/languages');
  // The page can be there before its `chrome.settingsPrivate` is, and scripts that use it would
  // fail until then.
  await expect.poll(() => settings.evaluate('Boolean(chrome.settingsPrivate)')).toBe(true);
  return settings;
}

it('checks nothing as English for those who have chosen no language', async () => {
  const settings = await openSettings();
  // Starts the checker, as the first typed word does.
  const states = `chrome.languageSettingsPrivate.getSpellcheckDictionaryStatuses()`;
  expect(await settings.evaluate(states)).toEqual([]);
});

it('changes language and learns words while the program runs, behind the window', async () => {
  await expect.poll(() => window.window.state.isFocused).toBe(true);
  // All four are sent without waiting for each other. `Spelling` works through them in order, so
  // "Kestova" is learnt before it is unlearnt.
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
  // Written apart from the settings, and by turns.
  const words = () => inProfile('Custom Dictionary.txt');
  // The word that stays is awaited first: it shows that the file has been written, without which
  // the absence of the other would prove little.
  await expect.poll(words, patiently).toContain("l'Umbrine\n");
  await expect.poll(words, patiently).not.toContain('Kestova');
  // The settings page that did the work must not have taken the focus from the window.
  expect(window.window.state.isFocused).toBe(true);
});

it('keeps what is typed from going to the maker of Chromium when its menu has turned that on', async () => {
  // Checking a language is also what starts the watch on the settings file.
  await ask('spelling:check-language', 'fr');
  const isSent = async () =>
    JSON.parse(await inProfile('Preferences')).spellcheck?.use_spelling_service;
  const settings = await openSettings();
  await settings.evaluate(
    `chrome.settingsPrivate.setPref('spellcheck.use_spelling_service', true)`,
  );
  // It has to be seen as true on the disk first, since the host reacts to the stored value; a mere
  // false could mean that it was never turned on.
  await expect.poll(isSent, patiently).toBe(true);
  await expect.poll(isSent, patiently).toBe(false);
});

it('reads the English dictionaries that come with the program', async () => {
  expect(await ask('spelling:present-languages')).toContain('en-GB');
  const settings = await openSettings();
  // One file such as "en-GB-10-2.bdic" makes both codes present, so both must lead to a dictionary
  // that is ready. Each choice replaces the one before, hence a single entry.
  for (const language of ['en', 'en-GB']) {
    await ask('spelling:check-language', language);
    const states = `chrome.languageSettingsPrivate.getSpellcheckDictionaryStatuses()`;
    await expect
      .poll(() => settings.evaluate(states), patiently)
      .toEqual([expect.objectContaining({ languageCode: language, isReady: true })]);
  }
});

it('lends Chromium the dictionaries of the system and of the program, by the names that it looks for', async () => {
  const [system, own, profile] = await Promise.all(
    ['system', 'own', 'profile'].map(name => mkdtemp(join(tmpdir(), `quenby-${name}-`))),
  );
  // Empty files will do, as only names and links are looked at.
  const filled = (folder: string, ...names: string[]) =>
    Promise.all(names.map(name => writeFile(join(folder, name), '')));
  // "README" doesn't fit the pattern and is passed over. "en_GB" is in both folders: the system's
  // is linked first, and the program's then finds the name taken.
  await filled(system!, 'de_DE.bdic', 'en_GB.bdic', 'fr_FR.bdic', 'README');
  await filled(own!, 'en_AU.bdic', 'en_GB.bdic', 'en_US.bdic');
  await lendDictionaries(profile!, own, system);
  // The link made for French now leads nowhere, and the second run has to take it back.
  await rm(join(system!, 'fr_FR.bdic'));
  const folder = join(profile!, 'Dictionaries');
  // What Chromium has fetched itself is newer than ours.
  await rm(join(folder, 'en-US-10-2.bdic'));
  // A plain file is no link, so the second run neither takes it back nor puts the program's own
  // "en_US" in its place.
  await filled(folder, 'en-US-10-2.bdic');
  await lendDictionaries(profile!, own, system);
  // Null marks a file that isn't a link, and so wasn't lent.
  const lent = (name: string) => readlink(join(folder, name)).catch(() => null);
  const names = (await readdir(folder)).sort();
  expect(await Promise.all(names.map(async name => [name, await lent(name)]))).toEqual([
    ['de-DE-3-0.bdic', join(system!, 'de_DE.bdic')],
    ['en-AU-10-2.bdic', join(own!, 'en_AU.bdic')],
    ['en-GB-10-2.bdic', join(system!, 'en_GB.bdic')],
    ['en-US-10-2.bdic', null],
  ]);
  expect(await presentLanguages(profile!)).toEqual(
    expect.arrayContaining(['de', 'de-DE', 'en', 'en-GB']),
  );
  await Promise.all([system, own, profile].map(path => rm(path!, { recursive: true })));
});
