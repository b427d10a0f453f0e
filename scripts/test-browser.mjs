/** A browser for tests, where the system has none that can show our windows, as in a container of Ubuntu. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installedChromium } from '../host/installed-chromium.mjs';
import { giveUp, root, run } from './project.mjs';
import { ONLY_AS_SNAP } from './system-packages.mjs';

/** Nobody brings it up to date, and it has no sandbox for ordinary people: no mail may be read with it. */
export async function bringBrowser() {
  if (installedChromium()) return;
  const tool = join(root, 'node_modules', 'playwright-core', 'cli.js');
  const status = await run(process.execPath, [tool, 'install', '--with-deps', 'chromium']);
  const { chromium } = await import('playwright-core');
  const path = chromium.executablePath();
  if (status !== 0 || !existsSync(path)) giveUp(ONLY_AS_SNAP);
  process.env.QUENBY_CHROMIUM = path;
}
