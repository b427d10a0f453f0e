/** Puts the interface's font beside the pages, upright and italic. */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const inter = dirname(
  createRequire(import.meta.url).resolve('@fontsource-variable/inter/package.json'),
);

export async function copyFonts(staticFolder) {
  const folder = join(staticFolder, 'fonts');
  await mkdir(folder, { recursive: true });
  const sheets = ['wght.css', 'wght-italic.css'].map(name => readFile(join(inter, name), 'utf8'));
  const sheet = (await Promise.all(sheets)).join('\n');
  const files = new Set(sheet.match(/files\/[\w-]+\.woff2/g));
  await Promise.all([
    writeFile(join(folder, 'inter.css'), sheet),
    cp(join(inter, 'LICENSE'), join(folder, 'LICENSE')),
    ...[...files].map(file => cp(join(inter, file), join(folder, file))),
  ]);
}
