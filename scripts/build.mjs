/** Builds the runnable program into `dist/`, which is also its resource directory. */
import { cp, mkdir, rm, writeFile } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const at = (...parts) => join(root, ...parts);

const common = {
  absWorkingDir: root,
  bundle: true,
  // Class names are data: tables, task records and stored mailbox views are named by them.
  keepNames: true,
  sourcemap: 'linked',
  logLevel: 'warning',
  tsconfig: at('tsconfig.json'),
};

/** A Node program. Its libraries stay in node_modules: some bring compiled parts. */
const program = (entry, outfile) =>
  build({
    ...common,
    entryPoints: [entry],
    outfile: at('dist', outfile),
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
  });

/** A script for a window. */
const page = (entry, outfile, options = {}) =>
  build({
    ...common,
    entryPoints: [entry],
    outfile: at('dist', outfile),
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    define: { 'process.env.NODE_ENV': '"production"' },
    ...options,
  });

const programs = [
  ['app/src/browser/main.ts', 'main.js'],
  ['engine/main.ts', 'drovan.js'],
  ['host/database/reader.ts', 'host/database-reader.js'],
];
const pages = [
  ['host/page/injected.ts', 'host/injected.js'],
  ['app/src/window.ts', 'static/window.js'],
];
const copies = ['static', 'keymaps', 'lang', 'menus'];

export async function buildAll() {
  await rm(at('dist'), { recursive: true, force: true });
  await mkdir(at('dist'), { recursive: true });
  await Promise.all(
    copies
      .filter(name => existsSync(at('app', name)))
      .map(name => cp(at('app', name), at('dist', name), { recursive: true })),
  );
  await Promise.all([
    ...programs
      .filter(([entry]) => existsSync(at(entry)))
      .map(([entry, out]) => program(entry, out)),
    ...pages.filter(([entry]) => existsSync(at(entry))).map(([entry, out]) => page(entry, out)),
  ]);
  await writeFile(at('dist', 'package.json'), '{ "type": "module" }\n');
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAll();
