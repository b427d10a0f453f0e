import { existsSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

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
  browser: { custom_chrome_frame: false },
};

/** Left behind by a killed Chromium. Our own lock has already shown that nobody uses the profile. */
const STALE_LOCKS = ['SingletonLock', 'SingletonSocket', 'SingletonCookie'];

export async function prepareProfile(path: string): Promise<void> {
  const defaults = join(path, 'Default');
  // The profile holds mail rules and window state.
  await mkdir(defaults, { recursive: true, mode: 0o700 });
  const preferences = join(defaults, 'Preferences');
  if (!existsSync(preferences)) {
    await writeFile(preferences, JSON.stringify(PREFERENCES), { mode: 0o600 });
  }
  await Promise.all(STALE_LOCKS.map(name => rm(join(path, name), { force: true })));
}
