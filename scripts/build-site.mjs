/**
 * Builds the client for browsers into `site/`, which the hosted service serves. It takes the pictures,
 * fonts and style sheets from the finished desktop build around it.
 */
import { cp, link, mkdir, readdir, writeFile } from 'node:fs/promises';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { keepToOneByte } from './client-bundle/one-byte-text.mjs';
import { root } from './project.mjs';
import { appHtml, SITE_ITSELF } from './site/app-page.mjs';
import { bundleForPages } from './site/page-scripts.mjs';
import { buildSpikePages } from './site/spike-pages.mjs';

const app = join(root, 'app');

/** The features that work in a browser, in the order in which they start there and style the page. */
const browserPackages = JSON.parse(readFileSync(join(app, 'web', 'browser-packages.json'), 'utf8'));

/** Each becomes one script of the site. */
const entries = {
  app: 'app/web/app.ts',
  'db-worker': 'app/web/db-worker.ts',
  'expression-worker': 'app/src/mail-rules/expression-worker.ts',
  sw: 'app/web/sw.ts',
};

/**
 * @param folder of the desktop build
 * @param environment of the hosted service: "staging" is the one that serves this very site
 */
export async function buildSite(folder, environment) {
  const site = join(folder, 'site');
  const isStaging = environment === 'staging';
  // Also names the deployment: with every build the addresses of its files change, and caches are passed by.
  const buildId = Date.now().toString(36);
  const apiOrigin = isStaging ? SITE_ITSELF : await productionApi();
  const page = script => appHtml({ script, buildId, apiOrigin });

  await mkdir(join(site, 'auth', 'callback'), { recursive: true });
  await Promise.all([
    bundleForPages({
      outdir: site,
      entryPoints: entries,
      isStaging,
      buildId,
      packages: browserPackages,
      // Nothing shows before the whole script is there.
      minify: true,
    }).then(() => keepToOneByte(join(site, 'app.js'))),
    writeFile(join(site, 'index.html'), page('/app.js')),
    writeFile(join(site, 'auth', 'callback', 'index.html'), page('/app.js')),
    writeFile(join(site, 'app.html'), page('app.js')),
    ...['images', 'fonts', 'animations', 'pdf-renderer', 'help'].map(name =>
      share(join(folder, 'static', name), join(site, name)),
    ),
    share(join(folder, 'lang'), join(site, 'lang')),
    ...browserPackages.flatMap(name =>
      ['assets', 'images', 'fonts'].map(kind =>
        share(join(folder, 'internal_packages', name, kind), join(site, 'packages', name, kind)),
      ),
    ),
    cp(
      fileURLToPath(import.meta.resolve('@sqlite.org/sqlite-wasm/sqlite3.wasm')),
      join(site, 'sqlite3.wasm'),
    ),
    cp(join(app, 'web', 'app-icons'), join(site, 'app-icons'), { recursive: true }),
    cp(join(app, 'web', 'webmanifest.json'), join(site, 'manifest.webmanifest')),
  ]);
  if (process.env.WITH_SPIKES) await buildSpikePages(site, { isStaging, buildId });
  // Open tabs learn from it that there is a new client.
  await writeFile(join(site, 'build.json'), JSON.stringify({ build: buildId }));
}

async function productionApi() {
  await import('./typescript.mjs');
  const { IDENTITY_ROOTS } = await import('../app/src/config/service-addresses.ts');
  return new URL(IDENTITY_ROOTS.production).origin;
}

/** The same files under a second name. Nothing happens when the folder is missing. */
async function share(source, target) {
  if (!existsSync(source)) return;
  const entries = await readdir(source, { recursive: true, withFileTypes: true });
  const folders = new Set(entries.map(({ parentPath }) => parentPath));
  const under = path => join(target, path.slice(source.length));
  await Promise.all([...folders].map(each => mkdir(under(each), { recursive: true })));
  await Promise.all(
    entries
      .filter(entry => entry.isFile())
      .map(({ parentPath, name }) => link(join(parentPath, name), join(under(parentPath), name))),
  );
}
