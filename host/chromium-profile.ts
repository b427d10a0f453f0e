import { mkdir, readFile, readlink, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { lendDictionaries } from './spelling-dictionaries';

/**
 * Without these Chromium offers to save the mail password that somebody types, to translate the
 * interface, and to fill in forms.
 */
const PREFERENCES = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  search: { suggest_enabled: false },
  spellcheck: {
    // Chromium's menu of text fields offers it as "enhanced": all that is typed then goes to its maker.
    use_spelling_service: false,
    // Its former setting. It would be taken over with the first typed word: English, whatever one writes.
    dictionary: '',
  },
  // Whoever sends a picture need not know which program shows it, and some serve only their own pages.
  enable_referrers: false,
  // Never: looking up a link before it is followed tells its host that somebody reads.
  net: { network_prediction_options: 2 },
  // A printed message needs no line with its address in here.
  printing: { print_header_footer: false },
  browser: { custom_chrome_frame: false },
};

/** Where nobody has chosen anything yet. Chromium would at once fetch a dictionary of its own choice. */
const FIRST_PREFERENCES = { spellcheck: { dictionaries: [] } };

/** Left behind by a killed Chromium, which no other one may mistake for a running one. */
const STALE_LOCKS = ['SingletonLock', 'SingletonSocket', 'SingletonCookie'];

/** Names the port for browser-test tools. That of the last run may belong to another program by now. */
export const PORT_FILE = 'DevToolsActivePort';

/** On a busy machine Chromium takes more than 5 to write down what its pages have stored last. */
export const LONGEST_END_SECONDS = 20;

/** Chromium's own folder. */
export function profilePathIn(configDirPath: string): string {
  return join(configDirPath, 'browser');
}

/** @param ownDictionaries the folder of those that come with the program */
export async function prepareProfile(path: string, ownDictionaries?: string): Promise<void> {
  const defaults = join(path, 'Default');
  // The profile holds mail rules and window state.
  await mkdir(defaults, { recursive: true, mode: 0o700 });
  await untilUnused(path);
  const stale = [...STALE_LOCKS, PORT_FILE];
  await Promise.all(stale.map(name => rm(join(path, name), { force: true })));
  await keepPreferences(join(defaults, 'Preferences'));
  await lendDictionaries(path, ownDictionaries);
}

/** At every start: Chromium begins with its own again when it finds the file damaged. */
async function keepPreferences(path: string): Promise<void> {
  const present = await readFile(path, 'utf8')
    .then(JSON.parse)
    .catch(() => null);
  const wanted = withAll(present ?? FIRST_PREFERENCES, PREFERENCES);
  if (isDeepStrictEqual(present, wanted)) return;
  // In one step: half a file would be damaged too.
  await writeFile(`${path}.new`, JSON.stringify(wanted), { mode: 0o600 });
  await rename(`${path}.new`, path);
}

/** The values with these in place of their own, at any depth. */
function withAll(values: unknown, others: object): object {
  const result: Record<string, unknown> = { ...(values as object | null) };
  for (const [key, value] of Object.entries(others)) {
    result[key] = typeof value === 'object' ? withAll(result[key], value) : value;
  }
  return result;
}

/** Chromium outlives a killed main process by a moment, and two of them would spoil the profile. */
async function untilUnused(path: string): Promise<void> {
  // The lock is a link to no file: its target says whose it is, as "<computer>-<process>".
  const owner = await readlink(join(path, STALE_LOCKS[0]!)).catch(() => '');
  const processId = Number(owner.split('-').at(-1));
  for (let tries = 0; processId && (await usesProfile(processId, path)); tries++) {
    if (tries === 10 * LONGEST_END_SECONDS) process.kill(processId, 'SIGKILL');
    await new Promise(done => setTimeout(done, 100));
  }
}

async function usesProfile(processId: number, path: string): Promise<boolean> {
  const command = await readFile(`/proc/${processId}/cmdline`, 'utf8').catch(() => '');
  return command.includes(`--user-data-dir=${path}`);
}
