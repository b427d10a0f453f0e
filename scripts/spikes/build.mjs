/**
 * Packs modules of the client into one script for a plain page, to find out what in them still needs a
 * desktop. Takes another entry as its argument.
 */
import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { root } from '../project.mjs';
import { bundleForPages } from '../site/page-scripts.mjs';

const [entry = 'app/web/spikes/entry.ts'] = process.argv.slice(2);
const folder = join(root, 'app', 'web', 'dist');

await mkdir(folder, { recursive: true });
await bundleForPages({
  entryPoints: [entry],
  outfile: join(folder, 'spike.js'),
  isStaging: process.env.QUENBY_ENV === 'staging',
  buildId: 'spike',
  // The page loads it as a classic script, also from a file.
  format: 'iife',
  target: 'es2020',
  sourcemap: 'inline',
  define: { 'process.env.NODE_ENV': '"development"' },
});
await copyFile(join(root, 'app', 'web', 'spikes', 'entry.html'), join(folder, 'index.html'));
console.log('built app/web/dist/spike.js');
