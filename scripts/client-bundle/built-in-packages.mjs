/** The feature packages that come with the program, found by the build and kept in its bundle. */
import { existsSync, readdirSync } from 'node:fs';
import { readFile, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** Every folder in there, by its path. */
export const foldersIn = parent =>
  existsSync(parent)
    ? readdirSync(parent)
        .sort()
        .map(name => join(parent, name))
    : [];

/** @param packageFolders in the order in which the packages start */
export const builtInPackages = packageFolders => ({
  name: 'built-in-packages',
  setup(build) {
    build.onLoad({ filter: /app\/src\/packages\/built-in-packages\.ts$/ }, async ({ path }) => {
      const entries = (await Promise.all(packageFolders.map(packageEntry))).filter(Boolean);
      return {
        contents: `export const builtInPackages = [${entries.join(',\n')}];`,
        resolveDir: dirname(path),
        loader: 'js',
      };
    });
  },
});

/** Null for a folder that is no package yet. */
async function packageEntry(folder) {
  const manifestText = await readFile(join(folder, 'package.json'), 'utf8').catch(() => null);
  if (manifestText === null) return null;
  const { main } = JSON.parse(manifestText);
  const [keymaps, menus, styles] = await Promise.all([
    jsonFiles(join(folder, 'keymaps')),
    jsonFiles(join(folder, 'menus')),
    readdir(join(folder, 'styles')).catch(() => []),
  ]);
  const facts = JSON.stringify({
    folderName: basename(folder),
    manifestText,
    keymaps,
    menus,
    styles,
  });
  const load = main ? `, loadMain: () => require(${JSON.stringify(join(folder, main))})` : '';
  return `{ ...${facts}${load} }`;
}

/** File name to text. */
async function jsonFiles(folder) {
  const names = (await readdir(folder).catch(() => [])).filter(name => name.endsWith('.json'));
  const texts = await Promise.all(names.map(name => readFile(join(folder, name), 'utf8')));
  return Object.fromEntries(names.map((name, index) => [name, texts[index]]));
}
