/**
 * Draws the icons of `icons/icon-table.mjs` into the program's pictures. The build does it each time;
 * there is nothing to run after a change of the table.
 */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { icons, spinners } from './icons/icon-table.mjs';
import { ownShapes } from './icons/own-shapes.mjs';

const FOLDER = 'images/icons';
const lucide = dirname(createRequire(import.meta.url).resolve('lucide-static/package.json'));

export async function drawIcons(staticFolder) {
  const folder = join(staticFolder, FOLDER);
  await mkdir(folder, { recursive: true });
  await Promise.all([
    cp(join(lucide, 'LICENSE'), join(folder, 'LICENSE')),
    ...Object.entries(icons).map(async ([name, icon]) =>
      writeFile(join(folder, fileName(name)), await drawing(icon)),
    ),
    ...Object.entries(spinners).map(([name, spinner]) =>
      writeFile(join(folder, `${name}.svg`), spinnerDrawing(spinner)),
    ),
  ]);
}

/**
 * The names that views ask for, and the paths of the drawings. Those are sharp on every display, also
 * where a pixel picture would fall between two of its sizes.
 */
export function iconPaths() {
  const pathsOf = (table, extension) =>
    Object.keys(table).map(name => [`${name}.${extension}`, `${FOLDER}/${fileName(name)}`]);
  return Object.fromEntries([...pathsOf(icons, 'png'), ...pathsOf(spinners, 'gif')]);
}

/** A drawing has no second one for fine displays, even if somebody asks for that. */
const fileName = name => `${name.replace('@2x', '')}.svg`;

/** `stroke` is the width of its lines in pixels. */
async function drawing({ shape, size, height, stroke = 1.6, colour = '#000', isFilled }) {
  const grid = height ? `0 0 ${size} ${height}` : '0 0 24 24';
  const lines = `fill="${isFilled ? colour : 'none'}" stroke="${colour}" stroke-width="${(stroke * 24) / size}" stroke-linecap="round" stroke-linejoin="round"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${height ?? size}" viewBox="${grid}" ${lines}>${await contentOf(shape)}</svg>`;
}

async function contentOf(shape) {
  if (shape in ownShapes) return ownShapes[shape];
  const text = await readFile(join(lucide, 'icons', `${shape}.svg`), 'utf8');
  return text.slice(text.indexOf('>', text.indexOf('<svg')) + 1, text.lastIndexOf('</svg>')).trim();
}

function spinnerDrawing({ size, colour }) {
  const ring = `fill="none" stroke="${colour}" stroke-width="2.2" stroke-linecap="round"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" ${ring}><circle cx="12" cy="12" r="9" opacity=".25"/><path d="M21 12a9 9 0 0 0-9-9"><animateTransform attributeName="transform" type="rotate" from="0 12 12" to="360 12 12" dur="0.8s" repeatCount="indefinite"/></path></svg>`;
}
