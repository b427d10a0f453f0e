/** Builds the runnable program into `dist/`, which is also its resource directory. */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { cp, mkdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { REQUIRE, buildEngine } from './build-engine.mjs';
import { buildService } from './build-service.mjs';
import { buildSite } from './build-site.mjs';
import { builtInPackages, foldersIn } from './client-bundle/built-in-packages.mjs';
import { hubs } from './client-bundle/hubs.mjs';
import { imageManifest } from './client-bundle/image-manifest.mjs';
import { loadedOnUse } from './client-bundle/loaded-on-use.mjs';
import { keepToOneByte } from './client-bundle/one-byte-text.mjs';
import { copyEmoji } from './copy-emoji.mjs';
import { copyFontOfSetup, copyFonts, copyFontsOfMessages } from './copy-fonts.mjs';
import { copyPdfRenderer } from './copy-pdf-renderer.mjs';
import { drawIcons } from './draw-icons.mjs';
import { stampOfSources } from './new-sources.mjs';
import { dist, root, run } from './project.mjs';
import { writeLicenses } from './write-licenses.mjs';
import { writeGuides } from './write-guides.mjs';

const common = {
  absWorkingDir: root,
  bundle: true,
  // Class names are data: tables, task records and stored mailbox views are named by them.
  keepNames: true,
  sourcemap: 'linked',
  logLevel: 'warning',
  tsconfig: join(root, 'tsconfig.json'),
};

/** Built in: to find their many files would hold up every start. */
const LIBRARIES_OF_THE_START = ['@homebridge/dbus-native', 'pngjs', 'ws', 'x11'];

/** The others stay in node_modules: some bring compiled parts, and most are needed late or never. */
const externalLibraries = () => {
  const text = readFileSync(join(root, 'package.json'), 'utf8');
  const { dependencies, devDependencies } = JSON.parse(text);
  const names = Object.keys({ ...dependencies, ...devDependencies });
  return names.filter(name => !LIBRARIES_OF_THE_START.includes(name));
};

/** Most of the X11 library serves other purposes than ours, and would be read at every start. */
const leanX11 = {
  name: 'lean-x11',
  setup({ onLoad }) {
    const used = ['res.js', 'big-requests.js', 'xc-misc.js'];
    onLoad({ filter: /x11\/lib\/(keysyms|xserver|ext)\b/ }, ({ path }) =>
      used.includes(basename(path)) ? undefined : { contents: '' },
    );
    // Displays name hundreds of visuals. To count all that are there after each one takes longer than the rest.
    onLoad({ filter: /x11\/lib\/handshake\.js$/ }, async ({ path }) => {
      const source = await readFile(path, 'utf8');
      const contents = source.replace(
        'Object.keys(visuals).length == n_visuals',
        '--n_visuals == 0',
      );
      if (contents === source) throw new Error('The X11 library reads visuals in another way now');
      return { contents };
    });
  },
};

/** A Node program. What it imports while it runs gets a file of its own, and is read only then. */
const program = (entryPoint, outfile) =>
  build({
    ...common,
    entryPoints: { [basename(outfile, '.js')]: entryPoint },
    outdir: dirname(outfile),
    splitting: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    external: externalLibraries(),
    plugins: [leanX11],
    banner: { js: REQUIRE },
  });

/** The module is built by itself, beside the one that imports it. */
const importedLater = name => ({
  name: 'imported-later',
  setup({ onResolve }) {
    onResolve({ filter: new RegExp(`/${name}$`) }, ({ kind }) =>
      kind === 'dynamic-import' ? { path: `./${name}.js`, external: true } : undefined,
    );
  },
});

/** The library for SQLite looks for its compiled part in many places. */
const compiledSqlite = {
  name: 'compiled-sqlite',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^bindings$/ }, ({ path }) => ({ path, namespace: 'compiled' }));
    onLoad({ filter: /./, namespace: 'compiled' }, () => ({
      contents: "module.exports = name => require('better-sqlite3/build/Release/' + name);",
    }));
  },
};

/**
 * What runs until Chromium is starting, in one file of the older kind. Node needs a fifth less of that time
 * for it. The rest is imported after it.
 */
const start = folder =>
  build({
    ...common,
    entryPoints: ['app/src/browser/main.ts'],
    outfile: join(folder, 'main.cjs'),
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    external: externalLibraries().filter(name => name !== 'better-sqlite3'),
    plugins: [leanX11, compiledSqlite, importedLater('run-application')],
    define: { 'import.meta.dirname': '__dirname' },
    minifyWhitespace: true,
    minifySyntax: true,
  });

/** A script for a window. */
const page = (entryPoint, outfile, options = {}) =>
  build({
    ...common,
    entryPoints: [entryPoint],
    outfile,
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    define: { 'process.env.NODE_ENV': '"production"' },
    // Chromium reads all of it at every start.
    minify: true,
    ...options,
  });

/** Only loaded by windows that need it: most people never do, and it is large. */
const LATE_MODULE = 'app/internal_packages/mcp-server/lib/mcp-protocol.ts';

/** Another folder of packages to build in. */
const packagesOfTests = process.env.QUENBY_TEST_PACKAGES ? [process.env.QUENBY_TEST_PACKAGES] : [];

/** The client itself, with everything that it finds by name instead of by import. */
async function client(folder) {
  const script = join(folder, 'static', 'client.js');
  await page('app/src/page-boot/client.ts', script, {
    plugins: [
      hubs(join(root, 'app', 'src', 'global')),
      builtInPackages(
        [join(root, 'app', 'internal_packages'), ...packagesOfTests].flatMap(foldersIn),
      ),
      imageManifest(join(root, 'app', 'static')),
      importedLater(basename(LATE_MODULE, '.ts')),
      // Rows tell dates, and what does that also reads typed ones.
      loadedOnUse('chrono-node/en'),
    ],
  });
  await keepToOneByte(script);
}

const programs = {
  'app/src/browser/run-application.ts': 'run-application.js',
  'app/src/browser/mbox-export-worker.ts': 'mbox-export-worker.js',
  'app/src/browser/quick-preview-worker.ts': 'quick-preview-worker.js',
  'host/database/reader.ts': 'host/database-reader.js',
};
const pages = {
  'host/page/injected.ts': 'host/injected.js',
  'host/dialogs/page/dialog-page.ts': 'host/dialog.js',
  'app/src/page-boot/boot.ts': 'static/boot.js',
  'app/src/mail-rules/expression-worker.ts': 'static/expression-worker.js',
  'app/src/quickpreview/renderer.tsx': 'static/quick-preview.js',
  'app/internal_packages/print/static/print.ts': 'internal_packages/print/static/print.js',
};
const copies = [
  'static',
  'internal_packages',
  'keymaps',
  'lang',
  'menus',
  'dot-quenby',
  'dictionaries',
];

/** Sources are bundled; what lies beside them (styles, pictures, package files) is copied. */
const isResource = path => !['.ts', '.tsx'].includes(extname(path));

export async function buildAll() {
  // Built beside it and put in place at the end: a running client never finds half a program.
  const fresh = join(dirname(dist), `.${basename(dist)}-${process.pid}`);
  const old = `${fresh}-old`;
  try {
    await buildInto(fresh);
    await putInPlace(fresh, old);
  } finally {
    await Promise.all([fresh, old].map(folder => rm(folder, { recursive: true, force: true })));
  }
}

/** Another build may end at the same moment: then its program lies there again as soon as the former has gone. */
async function putInPlace(fresh, old) {
  await rm(old, { recursive: true, force: true });
  await rename(dist, old).catch(unless('ENOENT'));
  await rename(fresh, dist).catch(unless('ENOTEMPTY', () => putInPlace(fresh, old)));
}

/** Lets all errors through but one, which has its own answer. */
const unless = (code, answer) => error => {
  if (error.code !== code) throw error;
  return answer?.();
};

async function buildInto(folder) {
  // Bundles and copies meet in this folder, and copying fails when it appears meanwhile.
  const fontsOfMessages = join(folder, 'internal_packages', 'custom-fonts', 'fonts');
  for (const target of [join(folder, 'static'), fontsOfMessages]) {
    await mkdir(target, { recursive: true });
  }
  const existing = files =>
    Object.entries(files).filter(([source]) => existsSync(join(root, source)));
  const steps = [
    ...copies
      .filter(name => existsSync(join(root, 'app', name)))
      .map(name =>
        cp(join(root, 'app', name), join(folder, name), { recursive: true, filter: isResource }),
      ),
    // Where an installed program looks for them: beside itself.
    cp(join(root, 'app', 'windows'), join(folder, 'resources'), { recursive: true }),
    ...existing(programs).map(([source, name]) => program(source, join(folder, name))),
    ...existing(pages).map(([source, name]) => page(source, join(folder, name))),
    start(folder),
    client(folder),
    page(LATE_MODULE, join(folder, 'static', 'mcp-protocol.js'), { format: 'esm' }),
    drawIcons(join(folder, 'static')),
    copyFonts(join(folder, 'static')),
    copyFontsOfMessages(fontsOfMessages),
    copyFontOfSetup(join(folder, 'internal_packages', 'onboarding', 'assets', 'brand', 'fonts')),
    copyEmoji(join(folder, 'static')),
    copyPdfRenderer(join(folder, 'static')),
    writeLicenses(join(folder, 'static')),
    writeGuides(join(folder, 'static')),
    buildEngine(folder),
    buildService(folder),
    writeFile(join(folder, 'package.json'), manifest()),
  ];
  // Also after a failure: the others are still writing, and the folder is about to be removed.
  await Promise.allSettled(steps);
  await Promise.all(steps);
  // A program outside the project still finds its libraries.
  if (!dist.startsWith(root))
    await symlink(join(root, 'node_modules'), join(folder, 'node_modules'));
  // The only service that there is stands on the person's own machine.
  const site = buildSite(folder, process.env.QUENBY_ENV ?? 'staging');
  await Promise.all([site, runOnce('app/src/browser/precompile-styles.ts', folder)]);
  // After the other, whose results it finds.
  const status = await runOnce('app/src/browser/build-styles.ts', folder);
  if (status !== 0) throw new Error('The browser client has no style sheets');
}

/** Runs one of the program's own parts on the finished program. Resolves with its exit status. */
async function runOnce(source, folder) {
  const file = join(folder, `${basename(source, '.ts')}.js`);
  await program(source, file);
  const status = await run(process.execPath, [file, folder]);
  await Promise.all([file, `${file}.map`].map(each => rm(each)));
  return status;
}

/** What the program knows of itself. */
function manifest() {
  const { name, version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const git = spawnSync('git', ['rev-parse', '--short', 'HEAD'], { cwd: root, encoding: 'utf8' });
  const commitHash = git.stdout?.trim() || 'unknown'; // sources without their history
  return JSON.stringify({
    ...{ name, type: 'module', version, commitHash, isDeveloperBuild: true },
    sources: stampOfSources(),
  });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAll();
