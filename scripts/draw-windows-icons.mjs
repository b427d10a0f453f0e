/**
 * Draws the program's icon as Windows wants it: the tiles of the Start menu, and a file with all sizes of
 * shortcuts. Run it after changing `app/static/images/quenby.svg`.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { installedChromium } from '../host/installed-chromium.mjs';
import { root } from './project.mjs';

const TILES = [75, 150];
const SHORTCUTS = [16, 32, 48, 256];

const drawing = await readFile(join(root, 'app/static/images/quenby.svg'), 'utf8');
const browser = await chromium.launch({ executablePath: installedChromium() });
const page = await browser.newPage();

async function picture(size) {
  await page.setViewportSize({ width: size, height: size });
  const style = 'body{margin:0}svg{display:block;width:100vw;height:100vh}';
  await page.setContent(`<style>${style}</style>${drawing}`);
  return page.screenshot({ omitBackground: true });
}

/** A header, an entry of 16 bytes for each picture, and the pictures as PNG. */
function iconFile(pictures) {
  const head = Buffer.alloc(6 + 16 * pictures.length);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(pictures.length, 4);
  let offset = head.length;
  for (const [index, { size, bytes }] of pictures.entries()) {
    const entry = 6 + 16 * index;
    // 0 stands for 256.
    head.writeUInt8(size % 256, entry);
    head.writeUInt8(size % 256, entry + 1);
    head.writeUInt16LE(1, entry + 4);
    head.writeUInt16LE(32, entry + 6);
    head.writeUInt32LE(bytes.length, entry + 8);
    head.writeUInt32LE(offset, entry + 12);
    offset += bytes.length;
  }
  return Buffer.concat([head, ...pictures.map(({ bytes }) => bytes)]);
}

const folder = join(root, 'app', 'windows');
for (const size of TILES)
  await writeFile(join(folder, `quenby-${size}px.png`), await picture(size));
const pictures = [];
for (const size of SHORTCUTS) pictures.push({ size, bytes: await picture(size) });
await writeFile(join(folder, 'quenby-square.ico'), iconFile(pictures));
await browser.close();
