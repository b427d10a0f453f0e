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

/**
 * Lends Chromium the system's dictionaries, and those that come with the program. For other languages it
 * fetches its own.
 */
export async function lendDictionaries(
  profilePath: string,
  own?: string,
  system = SYSTEM_FOLDER,
): Promise<void> {
  const folder = join(profilePath, 'Dictionaries');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await takeBackAll(folder);
  for (const from of own ? [system, own] : [system]) {
    const names = await readdir(from).catch(() => []);
    for (const name of names) {
      const [, language, region] = /^([a-z]+)_([A-Z]+)\.bdic$/.exec(name) ?? [];
      if (!language) continue;
      const edition = EDITIONS[language] ?? USUAL_EDITION;
      const path = join(folder, `${language}-${region}-${edition}.bdic`);
      // Also in place of one that Chromium has fetched: the system's is kept up to date.
      if (from === system) await rm(path, { force: true });
      await symlink(join(from, name), path).catch(unlessThere);
    }
  }
}

/** What was lent for the last run may have been removed since then, or have moved with the program. */
async function takeBackAll(folder: string) {
  const entries = await readdir(folder, { withFileTypes: true });
  const lent = entries.filter(entry => entry.isSymbolicLink());
  await Promise.all(lent.map(({ name }) => rm(join(folder, name))));
}

function unlessThere(error: NodeJS.ErrnoException) {
  if (error.code !== 'EEXIST') throw error;
}
