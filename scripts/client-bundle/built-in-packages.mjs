/** The feature packages that come with the program, found by the build and kept in its bundle. */
import { existsSync } from 'node:fs';
import { readFile, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';

export const builtInPackages = packageFolders => ({
  name: 'built-in-packages',
  setup(build) {
    build.onLoad({ filter: /app\/src\/packages\/built-in-packages\.ts$/ }, async ({ path }) => {
      const entries = await Promise.all(packageFolders.map(packageEntries));
      return {
        contents: `export const builtInPackages = [${entries.flat().join(',\n')}];`,
        resolveDir: dirname(path),
        loader: 'js',
      };
    });
  },
});

async function packageEntries(packagesFolder) {
  const names = existsSync(packagesFolder) ? await readdir(packagesFolder) : [];
  const entries = await Promise.all(
    names.sort().map(name => packageEntry(name, join(packagesFolder, name))),
  );
  return entries.filter(Boolean);
}

async function packageEntry(folderName, folder) {
  const manifestText = await readFile(join(folder, 'package.json'), 'utf8').catch(() => null);
  if (manifestText === null) return null;
  const { main } = JSON.parse(manifestText);
  const [keymaps, menus, styles] = await Promise.all([
    jsonFiles(join(folder, 'keymaps')),
    jsonFiles(join(folder, 'menus')),
    readdir(join(folder, 'styles')).catch(() => []),
  ]);
  const facts = JSON.stringify({ folderName, manifestText, keymaps, menus, styles });
  const load = main ? `, loadMain: () => require(${JSON.stringify(join(folder, main))})` : '';
  return `{ ...${facts}${load} }`;
}

/** File name to text. */
async function jsonFiles(folder) {
  const names = (await readdir(folder).catch(() => [])).filter(name => name.endsWith('.json'));
  const texts = await Promise.all(names.map(name => readFile(join(folder, name), 'utf8')));
  return Object.fromEntries(names.map((name, index) => [name, texts[index]]));
}
