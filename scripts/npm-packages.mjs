/** The libraries in node_modules: installed when they are missing, old, or made for another Node. */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { dist, giveUp, root, run } from './project.mjs';
import { installMissing, needs } from './system-packages.mjs';

const installed = join(root, 'node_modules', '.package-lock.json');

/** Packages by their path, as a lock file lists them. */
const packagesIn = lockFile => JSON.parse(readFileSync(lockFile, 'utf8')).packages;

/** Compares with npm's own record of what it has installed. */
function isUpToDate() {
  if (!existsSync(installed)) return false;
  const present = packagesIn(installed);
  return Object.entries(packagesIn(join(root, 'package-lock.json'))).every(
    ([path, { version, optional }]) =>
      path === '' || (path in present ? present[path].version === version : optional),
  );
}

/** The database binding is compiled here, for one version of Node. */
function canOpenDatabases() {
  const test = "new (require('better-sqlite3'))(':memory:')";
  return spawnSync(process.execPath, ['--eval', test], { cwd: root }).status === 0;
}

/** npm's words go to standard error: standard output belongs to the command that called us. */
const npm = (...args) => run('npm', args, { stdio: ['ignore', 2, 2] });

/**
 * Also installs what else the caller needs of the system: whoever has to do that by hand is asked for all of it
 * at once.
 */
export async function installNpmPackages(systemNeeds = [], options = {}) {
  const isComplete = isUpToDate();
  const isReady = isComplete && canOpenDatabases();
  await installMissing([...systemNeeds, ...(isReady ? [] : needs.compiler)], options);
  if (isReady) return;
  if (!isComplete) {
    console.error('Installing the libraries; the database takes a minute or two to compile');
    // The second keeps what is there and still fits.
    const status = existsSync(installed) ? await npm('install', '--no-save') : await npm('ci');
    if (status !== 0) {
      const former =
        existsSync(dist) && " Until they are, your desktop's menu opens the former version.";
      giveUp(`The libraries could not be installed; npm tells why above.${former || ''}`);
    }
    if (canOpenDatabases()) return;
  }
  console.error('The database takes a minute or two to compile');
  await npm('rebuild', 'better-sqlite3');
  if (!canOpenDatabases()) giveUp('The database library does not work here; npm tells why above.');
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await installNpmPackages();
