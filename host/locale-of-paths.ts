import { spawnSync } from 'node:child_process';

/**
 * What Chromium's environment needs to read the names of files. Where the person's locale lacks their letters, or any
 * part of it is not installed, Chromium ends when a file with an accent is dropped on a window, and its storage dies
 * again and again in a profile whose path has one. Input methods go by the locale, so it is left alone otherwise.
 */
export function localeOfPaths(): { readonly LC_ALL?: string } {
  const { stdout, stderr } = spawnSync('locale', ['charmap'], { encoding: 'utf8' });
  if (stdout?.trim() !== 'UTF-8') return { LC_ALL: 'C.UTF-8' };
  // A single missing part, such as that of dates, has Chromium use none of it.
  return stderr ? { LC_ALL: process.env.LC_CTYPE || process.env.LANG } : {};
}
