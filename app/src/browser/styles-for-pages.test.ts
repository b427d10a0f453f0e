/*
 * Checks that styles prepared ahead of the first window are used only while their theme is still
 * the right one. A temporary resource folder holds a light and a dark theme, each with a sheet
 * that contains its own name, so the CSS tells which was compiled.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Application } from './application';
import { StylesForPages } from './styles-for-pages';

let resourcePath: string;
beforeAll(async () => {
  resourcePath = await mkdtemp(join(tmpdir(), 'quenby-styles-'));
  for (const name of ['ui-light', 'ui-dark']) {
    const folder = join(resourcePath, 'internal_packages', name);
    await mkdir(join(folder, 'styles'), { recursive: true });
    await writeFile(join(folder, 'package.json'), JSON.stringify({ name, theme: 'ui' }));
    await writeFile(join(folder, 'styles', 'index.less'), `.theme { content: '${name}'; }`);
  }
});
afterAll(() => rm(resourcePath, { recursive: true }));

it.each([
  ['the prepared theme', false, 'ui-light'],
  ['the other one, when the desktop has turned dark meanwhile', true, 'ui-dark'],
])('a window begins with %s', (_which, isSystemDark, theme) => {
  const options = { resourcePath, configDirPath: join(resourcePath, 'config'), safeMode: false };
  const styles = new StylesForPages(options as Application['options'], { all: () => [] } as never);
  const settings = { theme: 'ui-automatic' };
  // Always prepared for a light desktop. In the second case the theme differs by the time of
  // `bootStyles`, which then compiles afresh.
  styles.prepare({ settings, isSystemDark: false });
  const application = {
    config: { get: () => settings },
    systemAccentWatcher: { getDarkMode: () => isSystemDark },
  } as unknown as Application;
  const sheets = Object.values(styles.bootStyles(application).results);
  // Other sheets may be among the results, so one match is enough.
  expect(sheets).toContainEqual({ css: expect.stringContaining(theme) });
});
