import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const { resolve } = createRequire(import.meta.url);
const inter = dirname(resolve('@fontsource-variable/inter/package.json'));
const manrope = dirname(resolve('@fontsource-variable/manrope/package.json'));
const interFaces = dirname(resolve('@expo-google-fonts/inter/package.json'));

/** The faces of messages: the files of the package `custom-fonts`, and where they come from. */
const faces = {
  'Custom-Thin.otf': '200ExtraLight/Inter_200ExtraLight.ttf',
  'Custom-Blond.otf': '300Light/Inter_300Light.ttf',
  'Custom-Normal.otf': '400Regular/Inter_400Regular.ttf',
  'Custom-Medium.otf': '500Medium/Inter_500Medium.ttf',
  'Custom-SemiBold.otf': '600SemiBold/Inter_600SemiBold.ttf',
  LICENSE: 'LICENSE_FONT',
};

/** Puts the interface's font beside the pages, upright and italic. */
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

/** The face in which the hosted service's name stands beside its headings in account setup. */
export async function copyFontOfSetup(folder) {
  await mkdir(folder, { recursive: true });
  const latin = join(manrope, 'files', 'manrope-latin-wght-normal.woff2');
  await Promise.all([
    cp(latin, join(folder, 'manrope-var.woff2')),
    cp(join(manrope, 'LICENSE'), join(folder, 'LICENSE')),
  ]);
}

/** One file for each weight, which every language of a message shares. */
export async function copyFontsOfMessages(folder) {
  await Promise.all(
    Object.entries(faces).map(([name, source]) => cp(join(interFaces, source), join(folder, name))),
  );
}
