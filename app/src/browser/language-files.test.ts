/*
 * Follows a language from config.json to a translated text, using the program's real lang folder.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { initializeLocalization, localized } from '../intl';
import { LanguageFiles, chosenLanguage } from './language-files';

/**
 * Two folders up from here is the app folder, which holds lang.
 */
const resourcePath = fileURLToPath(new URL('../..', import.meta.url));
let configDirPath: string;

beforeAll(async () => void (configDirPath = await mkdtemp(join(tmpdir(), 'quenby-config-'))));
afterAll(() => rm(configDirPath, { recursive: true }));

it.each([
  ['{"*":{"core":{"intl":{"language":"zh-CN"}}}}', '收件箱'],
  ['{"*":{"core":{"intl":{"language":7}}}}', 'Posteingang'],
  ['{"*":', 'Posteingang'], // broken: the program must still be able to say so
])('speaks the language that %s asks for, else the system’s', async (content, inbox) => {
  await writeFile(join(configDirPath, 'config.json'), content);
  // The system's language is given, so the machine's own does not matter. A chosen 7 is not a
  // string and counts as no choice, which leaves de-AT to decide, hence the German text.
  const languages = new LanguageFiles(resourcePath, 'de-AT');
  initializeLocalization(languages.languagesFor(chosenLanguage(configDirPath)));
  expect(localized('Inbox')).toBe(inbox);
});
