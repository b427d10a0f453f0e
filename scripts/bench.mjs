/**
 * Runs the measurements in testing/bench, one after the other, and compares them with the last ones on
 * this machine. `npm run bench -- engine` runs those with "engine" in their name.
 *
 * A measurement prints one JSON line for each figure: `{"name": "first page", "milliseconds": 12}`.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { installNpmPackages } from './npm-packages.mjs';
import { root } from './project.mjs';
import { needs } from './system-packages.mjs';

await installNpmPackages([...needs.window, ...needs.tests]);

const wanted = process.argv.slice(2);
const folder = join(root, 'testing', 'bench');
const files = readdirSync(folder)
  .filter(name => name.endsWith('.bench.ts'))
  .filter(name => wanted.length === 0 || wanted.some(part => name.includes(part)));

const recordFile = join(root, 'bench-results', 'last.json');
const record = readRecord();
let failed = false;
for (const file of files) {
  const loader = ['--enable-source-maps', '--import', './scripts/typescript.mjs'];
  const program = spawn(process.execPath, ['--no-warnings', ...loader, join(folder, file)], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = once(program, 'close');
  for await (const line of createInterface({ input: program.stdout })) tell(line);
  const [status] = await ended;
  if (status === 0) continue;
  console.error(`${file} ended with ${status}`);
  failed = true;
}
mkdirSync(join(root, 'bench-results'), { recursive: true });
writeFileSync(recordFile, `${JSON.stringify(record, null, 2)}\n`);
process.exitCode = failed ? 1 : 0;

/** Prints a figure beside the last one, and keeps it for the next time. */
function tell(line) {
  if (!line.startsWith('{')) {
    console.error(line);
    return;
  }
  const { name, ...figures } = JSON.parse(line);
  const last = record[name];
  record[name] = figures;
  console.log(
    JSON.stringify({ name, ...figures, ...(last && { last, change: changes(figures, last) }) }),
  );
}

function changes(figures, last) {
  const inPercent = ([unit, value]) => {
    const change = Math.round((value / last[unit] - 1) * 100);
    return `${change > 0 ? '+' : ''}${change}%`;
  };
  return Object.entries(figures)
    .filter(([unit, value]) => typeof value === 'number' && last[unit] > 0)
    .map(inPercent)
    .join(', ');
}

function readRecord() {
  try {
    return JSON.parse(readFileSync(recordFile, 'utf8'));
  } catch {
    return {}; // the first time here
  }
}
