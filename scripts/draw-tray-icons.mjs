/**
 * Draws the icons of the system's tray into `app/internal_packages/system-tray/assets`: an
 * open envelope when the inbox is empty, a closed one for mail, with a dot when some of it is unread.
 * Run it after changing a drawing.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { installedChromium } from '../host/installed-chromium.mjs';
import { root } from './project.mjs';

const OPEN =
  '<path d="M2.5 10v8.5a2 2 0 0 0 2 2h15a2 2 0 0 0 2-2V10L12 3.5z"/><path d="m2.8 10.4 9.2 5.6 9.2-5.6"/>';
const CLOSED =
  '<rect x="2.5" y="5" width="19" height="14.5" rx="2"/><path d="m3.2 7.2 8.8 6.3 8.8-6.3"/>';
const DOT = '<circle cx="19" cy="5" r="4.5" stroke="none" fill="currentColor"/>';
const AROUND_DOT = '<circle cx="19" cy="5" r="6.3" stroke="none" fill="#000"/>';

/** Each with its colours on a light and on a dark tray. */
const states = {
  'Inbox-Zero': { colours: ['#3d3d3d', '#f2f2f2'], shape: OPEN },
  'Inbox-Full': { colours: ['#3d3d3d', '#f2f2f2'], shape: CLOSED },
  'Inbox-Full-UnreadItems': { colours: ['#1f6fe5', '#6aa8ff'], shape: CLOSED, hasDot: true },
  'Inbox-Full-NewItems': { colours: ['#d63a3a', '#ff7b74'], shape: CLOSED, hasDot: true },
};

/** The sizes of a system's files by the ending of their names. Panels of Linux scale one picture. */
const systems = {
  darwin: { '': 18, '@2x': 36 },
  win32: { '': 16, '@2x': 32 },
  linux: { '': 48 },
};

const drawing = ({ colour, shape, hasDot, size }) => `
  <svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" color="${colour}">
    <mask id="around"><rect width="24" height="24" fill="#fff"/>${hasDot ? AROUND_DOT : ''}</mask>
    <g fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">
      <g mask="url(#around)">${shape}</g>
      ${hasDot ? DOT : ''}
    </g>
  </svg>`;

/** macOS colours a "Template" itself, and has no files for dark trays. */
function* filesOf(system) {
  for (const [state, { colours, ...parts }] of Object.entries(states)) {
    const isTemplate = system === 'darwin' && !parts.hasDot;
    const variants = system === 'darwin' ? [''] : ['', '-dark'];
    for (const [index, suffix] of variants.entries()) {
      for (const [density, size] of Object.entries(systems[system])) {
        const name = `MenuItem-${state}${isTemplate ? '-Template' : suffix}${density}.png`;
        yield [name, { ...parts, size, colour: isTemplate ? '#000' : colours[index] }];
      }
    }
  }
}

const browser = await chromium.launch({ executablePath: installedChromium() });
const page = await browser.newPage();
for (const system of Object.keys(systems)) {
  const folder = join(root, 'app', 'internal_packages', 'system-tray', 'assets', system);
  await mkdir(folder, { recursive: true });
  for (const [name, parts] of filesOf(system)) {
    await page.setViewportSize({ width: parts.size, height: parts.size });
    await page.setContent(`<style>body{margin:0}svg{display:block}</style>${drawing(parts)}`);
    await writeFile(join(folder, name), await page.screenshot({ omitBackground: true }));
  }
}
await browser.close();
