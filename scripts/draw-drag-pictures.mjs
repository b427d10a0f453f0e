/**
 * Draws the pictures that follow the pointer while conversations or contacts are dragged, and writes
 * them into `app/src/utils/drag-pictures.ts`. Run it after changing one of the drawings below.
 */
import { writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { format, resolveConfig } from 'prettier';
import { chromium } from 'playwright-core';
import { installedChromium } from '../host/installed-chromium.mjs';

/** Twice the size at which they are shown, for sharp edges on fine displays. */
const SIZE = 96;

const card = content => `
  <svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 96 96">
    <rect x="9" y="13" width="78" height="74" rx="10" fill="#0b1220" fill-opacity=".18"/>
    <rect x="9" y="10" width="78" height="74" rx="10" fill="#fff" stroke="#9aa5b5" stroke-width="2"/>
    ${content}
  </svg>`;

const drawings = {
  threads: card(`
    <g fill="none" stroke="#4a72c4" stroke-width="5" stroke-linecap="round" stroke-linejoin="round">
      <rect x="25" y="30" width="46" height="34" rx="4"/>
      <path d="M27 34 48 50 69 34"/>
    </g>`),
  contacts: card(`
    <g fill="#4a72c4">
      <circle cx="48" cy="37" r="11"/>
      <path d="M26 70c0-12 10-19 22-19s22 7 22 19z"/>
    </g>`),
};

const browser = await chromium.launch({ executablePath: installedChromium() });
const page = await browser.newPage();
const pictures = {};
for (const [name, drawing] of Object.entries(drawings)) {
  pictures[name] = await page.evaluate(
    async ({ drawing, size }) => {
      const image = new Image();
      image.src = `data:image/svg+xml,${encodeURIComponent(drawing)}`;
      await image.decode();
      const canvas = new OffscreenCanvas(size, size);
      canvas.getContext('2d').drawImage(image, 0, 0);
      const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
      return `data:image/png;base64,${btoa(String.fromCharCode(...bytes))}`;
    },
    { drawing, size: SIZE },
  );
}
await browser.close();

const target = fileURLToPath(new URL('../app/src/utils/drag-pictures.ts', import.meta.url));
const source = `
/** PNG pictures of ${SIZE} × ${SIZE} pixels. Written by \`scripts/draw-drag-pictures.mjs\`: change them there. */
export const dragPictures = ${JSON.stringify(pictures)};
`;
await writeFile(
  target,
  await format(source, { ...(await resolveConfig(target)), filepath: target }),
);
