/**
 * Builds the pages that prove the browser client layer by layer. They start parts of it without a sign-in,
 * so they belong on no site that people use.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bundleForPages } from './page-scripts.mjs';
import { spikeHtml } from './spike-html.mjs';

/** By the file name of each page. */
const pages = {
  dbstore: {
    heading: 'the real DatabaseStore, in a browser',
    hint: 'Runs the store through which the whole client asks, as it is on the desktop, against the SQLite worker on the private file system. A PASS means that the store works in a browser.',
  },
  data: {
    heading: 'message data',
    hint: 'Seeds one account, writes a folder, conversations and messages into the replica as they come from the service, and watches the list show them.',
  },
};

export async function buildSpikePages(site, { isStaging, buildId }) {
  const names = Object.keys(pages);
  await mkdir(site, { recursive: true });
  await Promise.all([
    bundleForPages({
      outdir: site,
      entryPoints: names.map(name => `app/web/spikes/${name}-spike.ts`),
      // All of them hold most of the client.
      splitting: true,
      chunkNames: 'spike-part-[hash]',
      isStaging,
      buildId,
    }),
    ...Object.entries(pages).map(([name, page]) =>
      writeFile(join(site, `${name}.html`), spikeHtml({ ...page, script: `${name}-spike.js` })),
    ),
  ]);
}

// By themselves they lie beside a site that is there already.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await buildSpikePages(process.argv[2], { isStaging: true, buildId: 'spikes' });
}
