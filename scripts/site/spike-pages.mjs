/**
 * Builds the pages that prove the browser client layer by layer. They start parts of it without a sign-in,
 * so they belong on no site that people use.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { bundleForPages } from './page-scripts.mjs';
import { spikeHtml } from './spike-html.mjs';

const storePage = {
  heading: 'the real DatabaseStore, in a browser',
  hint: 'Runs the store through which the whole client asks, as it is on the desktop, against the SQLite worker on the private file system. A PASS means that the store works in a browser.',
};

/** By the file name of each page. */
const pages = {
  dbstore: storePage,
  appenv: {
    heading: 'the browser AppEnv',
    hint: 'Builds the environment of the browser client, with settings that are kept in local storage, and the real store. Reload the page to see that the settings are still there.',
  },
  boot: {
    heading: 'workspace boot',
    hint: 'Starts the workspace and its sheets, and shows a component that was registered for a place in them.',
  },
  pkg: {
    heading: 'package activation',
    hint: 'Starts real features, such as the account sidebar. Their components appear in the sheets, with the styles that the build has compiled.',
  },
  data: {
    heading: 'message data',
    hint: 'Seeds one account, writes a folder, conversations and messages into the replica as they come from the service, and watches the list show them.',
  },
  live: {
    heading: 'live supervisor stream',
    hint: 'Fills the inbox from the stream of changes of a real mailbox, which the server of this page passes on.',
  },
  realmail: {
    heading: 'real IMAP mail',
    hint: 'Shows mail from lines that the sync engine has written while it read a real mailbox over IMAP.',
  },
  stream: {
    heading: 'mail delta stream',
    hint: 'Fills the inbox from a stream in place of a local seed, and shows a later conversation arriving.',
  },
  delta: {
    heading: 'live delta loop',
    hint: 'Follows the changes that the hosted service tells of, writes them into the replica, tells it of one more, and watches that one come back.',
  },
  bootstrap: { ...storePage, title: 'Quenby — replica bootstrap' },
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
