/** Builds the page that proves the replica by itself. Any web server can serve its folder. */
import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { root } from '../project.mjs';
import { spikeHtml } from '../site/spike-html.mjs';

const folder = join(root, 'app', 'web', 'dist-db');

await mkdir(folder, { recursive: true });
await build({
  absWorkingDir: root,
  tsconfig: join(root, 'tsconfig.json'),
  entryPoints: { 'spike-db': 'app/web/spikes/db-spike.ts', 'db-worker': 'app/web/db-worker.ts' },
  outdir: folder,
  bundle: true,
  platform: 'browser',
  target: 'es2022',
  format: 'esm',
  sourcemap: 'inline',
  logLevel: 'warning',
});
await copyFile(
  fileURLToPath(import.meta.resolve('@sqlite.org/sqlite-wasm/sqlite3.wasm')),
  join(folder, 'sqlite3.wasm'),
);
const page = spikeHtml({
  title: 'Quenby — SQLite-WASM/OPFS replica spike',
  heading: 'browser SQLite replica (OPFS)',
  hint: "This is the local-database piece of the web client. It persists in the browser's Origin Private File System. <b>Reload the page</b> — it should load the messages from the previous session instead of reseeding, proving the database lives on disk in your browser. Query timings should be low single-digit milliseconds.",
  script: 'spike-db.js',
});
await writeFile(join(folder, 'index.html'), page);
console.log('built app/web/dist-db/');
