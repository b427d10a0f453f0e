/** Builds the sync engine: `drovan`, which the client starts, and its parts in `engine/`. */
import { chmod, copyFile, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** For libraries of the older kind, which expect it. */
export const REQUIRE =
  "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);";

export async function buildEngine(folder) {
  await mkdir(join(folder, 'engine'), { recursive: true });
  const scripts = (entryPoints, keepNames) =>
    build({
      absWorkingDir: root,
      tsconfig: join(root, 'tsconfig.json'),
      entryPoints,
      outdir: join(folder, 'engine'),
      bundle: true,
      // In one file all libraries would load before the first line that the client waits for.
      splitting: true,
      keepNames,
      sourcemap: 'linked',
      platform: 'node',
      target: 'node20',
      format: 'esm',
      // The libraries are built in: to find their hundreds of files would take a third of the start.
      // This one has a compiled part beside it.
      external: ['better-sqlite3'],
      // The mail library brings copies of its own, with large tables of characters.
      alias: {
        libmime: './node_modules/libmime',
        '@zone-eu/mailsplit': './node_modules/@zone-eu/mailsplit',
      },
      minifyWhitespace: true,
      // Licences are listed in a file of their own.
      legalComments: 'none',
      banner: { js: REQUIRE },
      logLevel: 'warning',
    });
  await Promise.all([
    // Tables have their names from classes.
    scripts(['engine/main.ts'], true),
    // The others know none, and to name each function takes a tenth of their time.
    scripts(
      [
        'engine/bodies/text-thread.ts',
        'engine/connection/reading-thread.ts',
        'engine/database/checkpoint-thread.ts',
      ],
      false,
    ),
    writeFile(join(folder, 'engine', 'package.json'), '{ "type": "module" }\n'),
    copyFile(join(root, 'engine', 'drovan'), join(folder, 'drovan')),
  ]);
  await chmod(join(folder, 'drovan'), 0o755);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildEngine(process.argv[2]);
