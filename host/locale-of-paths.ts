import { spawnSync } from 'node:child_process';

/**
 * What Chromium's environment needs for a profile at that path. Where the person's locale lacks one of its letters,
 * Chromium's storage dies again and again, and fills the disk with reports. Input methods go by the locale, so it is
 * left alone otherwise.
 */
export function localeForPath(path: string): { readonly LC_ALL?: string } {
  if (/^[\x20-\x7e]*$/.test(path)) return {};
  const { stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8' });
  return stdout?.trim() === 'UTF-8' ? {} : { LC_ALL: 'C.UTF-8' };
}
