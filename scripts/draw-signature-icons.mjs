/**
 * Draws the small pictures that lead from a signature to its writer's pages elsewhere, for the web site
 * to serve. They lie in everybody's mail, on light and dark grounds, where GIF is the one format that
 * all programs show. Run it after changing a drawing.
 */
import gifenc from 'gifenc';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { PNG } from 'pngjs';
import { installedChromium } from '../host/installed-chromium.mjs';
import { root } from './project.mjs';

const SIZE = 13;
const letters = (text, attributes = '') =>
  `<text x="6.5" y="10.2" text-anchor="middle" font-family="Inter, sans-serif" font-weight="800" font-size="10" ${attributes}>${text}</text>`;

/** By file name: a tile in the colour that people know, and what stands on it. */
const icons = {
  fb: ['#1877f2', letters('f', 'font-size="11"')],
  linkedin: ['#0a66c2', letters('in', 'font-size="8.5"')],
  medium: [
    '#4f4f4f',
    '<ellipse cx="4.2" cy="6.5" rx="2.4" ry="2.6"/><ellipse cx="8.3" cy="6.5" rx="1.2" ry="2.5"/><rect x="10.3" y="4.2" width="1" height="4.6"/>',
  ],
  github: [
    '#57606a',
    '<path d="M3 3.2 5 4.2h3l2-1v3.3a3.5 2.7 0 0 1-2.3 2.4V11H5.3V8.9A3.5 2.7 0 0 1 3 6.5z"/>',
  ],
  youtube: ['#e62117', '<path d="m5 3.8 4.6 2.7L5 9.2z"/>'],
  twitter: [
    '#1d9bf0',
    '<path d="M2.5 9.3c2.8 1.6 7.3.6 7.4-4.1l1-1.3-1.3.3C8.7 2.6 6.3 3.4 6.6 5.4 5 5.4 3.8 4.7 2.8 3.500c-.6 1.2-.2 2.3.6 2.900l-.8-.2c.1 1 .8 1.6 1.6 1.900l-.7.1c.2.5.6.7 1 .8-.600.3-1.3.400-2 .300z"/>',
  ],
  instagram: [
    '#d6337c',
    '<g fill="none" stroke="#fff" stroke-width="1.1"><rect x="2.6" y="2.6" width="7.8" height="7.8" rx="2.2"/><circle cx="6.5" cy="6.5" r="1.8"/></g>',
  ],
};

const drawing = ([colour, shape]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}"><rect width="${SIZE}" height="${SIZE}" fill="${colour}"/><g fill="#fff">${shape}</g></svg>`;

const folder = join(root, 'app', 'internal_packages', 'composer-signature', 'assets');
await mkdir(folder, { recursive: true });
const browser = await chromium.launch({ executablePath: installedChromium() });
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } });
for (const [name, icon] of Object.entries(icons)) {
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${drawing(icon)}`);
  const { data } = PNG.sync.read(await page.screenshot());
  const palette = gifenc.quantize(data, 64);
  const gif = gifenc.GIFEncoder();
  gif.writeFrame(gifenc.applyPalette(data, palette), SIZE, SIZE, { palette });
  gif.finish();
  await writeFile(join(folder, `${name}.gif`), gif.bytes());
}
await browser.close();
