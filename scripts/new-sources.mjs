/** Tells whether the built program is that of the present sources. */
import { accessSync, constants, existsSync, readdirSync, statSync } from 'node:fs';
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
  const builtAt = statSync(builtFile).mtimeMs;
  const isNew = path => {
    const found = statSync(path);
    if (found.mtimeMs > builtAt) return true;
    return found.isDirectory() && readdirSync(path).some(name => isNew(join(path, name)));
  };
  return SOURCES.some(name => isNew(join(root, name)));
}

function canBuild() {
  try {
    accessSync(dirname(dist), constants.W_OK);
    return true;
  } catch {
    return false;
  }
}
