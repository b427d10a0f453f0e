/** Tells whether the built program is that of the present sources, and may be replaced. */
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { dist, root } from './project.mjs';

/** What the program is built from. */
const SOURCES = ['app', 'docs', 'engine', 'host', 'service', 'scripts', 'package-lock.json'];

/** Each build writes this file as it begins. */
const builtFile = join(dist, 'package.json');

/**
 * Whether anything was changed, added or removed since the last build began, or there was none. Whoever cannot
 * build in this folder gets what its owner has built last.
 */
export function isBuildDue() {
  if (!existsSync(builtFile)) return true;
  if (!canBuild()) return false;
  return JSON.parse(readFileSync(builtFile, 'utf8')).sources !== stampOfSources();
}

/** Another one for each state of the sources. Those of a former version are older than the last build. */
export function stampOfSources() {
  const stamp = createHash('sha256');
  const add = path => {
    const found = statSync(join(root, path));
    // Archives keep whole seconds.
    stamp.update(`${path} ${Math.floor(found.mtimeMs / 1000)}\n`);
    if (!found.isDirectory()) return;
    for (const name of readdirSync(join(root, path)).sort()) add(join(path, name));
  };
  SOURCES.forEach(add);
  return stamp.digest('hex');
}

function canBuild() {
  try {
    accessSync(dirname(dist), constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Whether this person has the built program open, which can be behind its tray icon. */
export function isProgramOpen() {
  if (!existsSync('/proc/self')) return false;
  return readdirSync('/proc').some(id => {
    try {
      const isOwn = statSync(`/proc/${id}`).uid === process.getuid();
      return isOwn && readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(join(dist, 'main.cjs'));
    } catch {
      return false; // It is no process, or has just ended.
    }
  });
}
