/*
 * Runs `prepareProfile` over a missing, a damaged and an older preferences file, then reads back
 * what it wrote.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { prepareProfile } from './chromium-profile';

it.each([
  ['a new profile', null, {}],
  ['a damaged one', '{"profile":', {}],
  [
    'one from before',
    '{"profile":{"name":"Ann","password_manager_enabled":true},"intl":{}}',
    { profile: { name: 'Ann' }, intl: {} },
  ],
])('%s never offers to keep a mail password', async (_profile, before, kept) => {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-'));
  const path = join(folder, 'Default', 'Preferences');
  await mkdir(join(folder, 'Default'));
  // A file cut off in its JSON counts as none, so `kept` is empty for it.
  if (before !== null) await writeFile(path, before);
  await prepareProfile(folder);
  const preferences = JSON.parse(await readFile(path, 'utf8'));
  // `Ann` and `intl` must survive while the `true` beside them turns to `false`.
  expect(preferences).toMatchObject(kept);
  expect(preferences.profile.password_manager_enabled).toBe(false);
  expect(preferences.credentials_enable_service).toBe(false);
  await rm(folder, { recursive: true });
});
