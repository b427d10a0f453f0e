/** Builds the sync engine: `drovan`, which the client starts, and its parts in `engine/`. */
import { readFileSync } from 'node:fs';
import { chmod, copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, transform } from 'esbuild';
import { oneCopyOfEach, tablesOnUse } from './mail-libraries.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** For libraries of the older kind, which expect it. */
export const REQUIRE =
  "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);";

/**
 * Tables have their names from the classes of their objects, which a bundle may name anew. To let all
 * functions keep their names would take a tenth of their time.
 */
const namedModels = {
  name: 'named-models',
  setup({ onLoad }) {
    const { compilerOptions } = JSON.parse(readFileSync(join(root, 'tsconfig.json'), 'utf8'));
    onLoad(
      { filter: /\/(?:flux\/models\/[^/]+|engine\/database\/tables)\.ts$/ },
      async ({ path }) => {
        const { code } = await transform(await readFile(path, 'utf8'), {
          loader: 'ts',
          sourcefile: path,
          sourcemap: 'inline',
          target: 'node20',
          keepNames: true,
          tsconfigRaw: { compilerOptions },
        });
        return { contents: code, loader: 'js' };
      },
    );
  },
};

export async function buildEngine(folder) {
  await mkdir(join(folder, 'engine'), { recursive: true });
  const scripts = entryPoints =>
    build({
      absWorkingDir: root,
      tsconfig: join(root, 'tsconfig.json'),
      entryPoints,
      outdir: join(folder, 'engine'),
      bundle: true,
      // In one file all libraries would load before the first line that the client waits for.
      splitting: true,
      plugins: [namedModels, tablesOnUse],
      sourcemap: 'linked',
      platform: 'node',
      target: 'node20',
      format: 'esm',
      // The libraries are built in: to find their hundreds of files would take a third of the start.
      // This one has a compiled part beside it.
      external: ['better-sqlite3'],
      alias: oneCopyOfEach,
      minifyWhitespace: true,
      // Licences are listed in a file of their own.
      legalComments: 'none',
      banner: { js: REQUIRE },
      logLevel: 'warning',
    });
  await Promise.all([
    scripts(['engine/main.ts']),
    // Apart, or what they share with the main program would lie in many small files.
    scripts([
      'engine/bodies/text-thread.ts',
      'engine/connection/reading-thread.ts',
      'engine/database/checkpoint-thread.ts',
    ]),
    writeFile(join(folder, 'engine', 'package.json'), '{ "type": "module" }\n'),
    copyFile(join(root, 'engine', 'drovan'), join(folder, 'drovan')),
  ]);
  await chmod(join(folder, 'drovan'), 0o755);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildEngine(process.argv[2]);
