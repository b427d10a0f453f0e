/**
 * Draws the program's icon in the sizes that browsers want for an installed page. Run it after changing
 * `app/static/images/quenby.svg`.
 */
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { installedChromium } from '../host/installed-chromium.mjs';
import { root } from './project.mjs';

const drawing = await readFile(join(root, 'app', 'static', 'images', 'quenby.svg'), 'utf8');
const folder = join(root, 'app', 'web', 'app-icons');
await mkdir(folder, { recursive: true });

const browser = await chromium.launch({ executablePath: installedChromium() });
const page = await browser.newPage();
const style = 'body{margin:0}svg{display:block;width:100vw;height:100vh}';
for (const size of [128, 256, 512]) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<style>${style}</style>${drawing}`);
  await page.screenshot({ omitBackground: true, path: join(folder, `${size}.png`) });
}
await browser.close();
