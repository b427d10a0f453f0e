/**
 * Draws the pictures of the packages that tell who reads one's mail, into their `assets`. They stand in
 * message frames and lists of packages, which know the program's own icons by no name. Run it after a
 * change of the table.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { chromium } from 'playwright-core';
import { installedChromium } from '../host/installed-chromium.mjs';
import { root } from './project.mjs';

const ACCENT = '#6a78e8';
const GREEN = '#3f9a63';
const GREY = '#85817a';
const dot = fill => `<circle cx="12" cy="12" r="9" fill="${fill}"/>`;

/** By file name, without the sign for fine displays: a shape of the Lucide set, or one of our own. */
const pictures = {
  'open-tracking': {
    // The same as where the figures are: notices there say which button to look for.
    'icon-composer-eye': { shape: 'mail-open', size: 18 },
    'icon-tracking-opened': { shape: 'mail-open', size: 14 },
    'InMessage-opened': { shape: 'mail-open', size: 14 },
    icon: { shape: 'mail-open', size: 64, colour: ACCENT },
  },
  'link-tracking': {
    'ic-tracking-visited': { content: dot(GREEN), size: 6, colour: GREEN },
    'ic-tracking-unvisited': { content: dot('none'), size: 6, colour: GREY },
    icon: { shape: 'mouse-pointer-click', size: 64, colour: GREEN },
  },
  activity: {
    icon: { shape: 'activity', size: 64, colour: ACCENT },
  },
};

const lucide = dirname(createRequire(import.meta.url).resolve('lucide-static/package.json'));

async function drawing({ shape, content, size, colour = '#000' }) {
  const text = content ?? (await readFile(join(lucide, 'icons', `${shape}.svg`), 'utf8'));
  const lines = text.replace(/<!--.*?-->|<\/?svg[^>]*>/gs, '');
  const width = size > 18 ? 1.75 : Math.min(4, 38 / size);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round">${lines}</svg>`;
}

const browser = await chromium.launch({ executablePath: installedChromium() });
for (const [scale, ending] of [
  [1, ''],
  [2, '@2x'],
]) {
  const page = await browser.newPage({ deviceScaleFactor: scale });
  for (const [name, icons] of Object.entries(pictures)) {
    const folder = join(root, 'app', 'internal_packages', name, 'assets');
    await mkdir(folder, { recursive: true });
    for (const [file, icon] of Object.entries(icons)) {
      const style = '<style>body { margin: 0 } svg { display: block }</style>';
      await page.setContent(`${style}${await drawing(icon)}`);
      const picture = await page.locator('svg').screenshot({ omitBackground: true });
      await writeFile(join(folder, `${file}${ending}.png`), picture);
    }
  }
}
await browser.close();
