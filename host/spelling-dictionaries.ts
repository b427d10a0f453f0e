import { mkdir, readdir, rm, symlink } from 'node:fs/promises';
import { join } from 'node:path';

/** Where Debian's packages put dictionaries in Chromium's format. */
const SYSTEM_FOLDER = '/usr/share/hunspell-bdic';

/** Chromium takes a file only under the name of the edition that it wants. */
const EDITIONS: Readonly<Record<string, string>> = { en: '10-2', tr: '4-0' };
const USUAL_EDITION = '3-0';

/** The languages that need not be fetched, also by their short codes: "de" beside "de-DE". */
export async function presentLanguages(profilePath: string): Promise<readonly string[]> {
  const names = await readdir(join(profilePath, 'Dictionaries')).catch(() => []);
  return names.flatMap(name => {
    const [, code, language] = /^(([a-z]+)-[A-Z]+)-.*\.bdic$/.exec(name) ?? [];
    return code && language ? [code, language] : [];
  });
}

/** Lends Chromium the system's dictionaries. For other languages it fetches its own. */
export async function lendDictionaries(profilePath: string, from = SYSTEM_FOLDER): Promise<void> {
  const folder = join(profilePath, 'Dictionaries');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const names = await readdir(from).catch(() => []);
  for (const name of names) {
    const [, language, region] = /^([a-z]+)_([A-Z]+)\.bdic$/.exec(name) ?? [];
    if (!language) continue;
    const edition = EDITIONS[language] ?? USUAL_EDITION;
    const path = join(folder, `${language}-${region}-${edition}.bdic`);
    // Also in place of one that Chromium has fetched: the system's is kept up to date.
    await rm(path, { force: true });
    await symlink(join(from, name), path);
  }
}
