/**
 * Finds the browser that shows our windows. The first command that people type asks this before anything is
 * installed: so it is plain JavaScript, and needs only what comes with Node.
 */
import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join, resolve } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** Programs have hundreds of megabytes, and this one is looked for at every start. */
const LONGEST_SCRIPT_BYTES = 100_000;

/** The one that `QUENBY_CHROMIUM` names, or else the first on the path. */
export function installedChromium() {
  const { QUENBY_CHROMIUM: named } = process.env;
  return (named ? [named, ...NAMES] : NAMES)
    .flatMap(pathsOf)
    .find(path => isProgram(path) && !leadsToSnap(path));
}

/** Where a terminal would look for it. */
function pathsOf(name) {
  if (name.includes('/')) return [resolve(name)];
  return (process.env.PATH ?? '').split(delimiter).map(folder => join(folder, name));
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** A snap may neither write into our folder nor speak with us: it would open no window. */
function leadsToSnap(path) {
  // Snaps are links to the one program that starts them all.
  if (basename(realpathSync(path)) === 'snap') return true;
  if (statSync(path).size > LONGEST_SCRIPT_BYTES) return false;
  // Ubuntu has a script in Chromium's usual place.
  const content = readFileSync(path, 'latin1');
  return content.startsWith('#!') && content.includes('/snap/bin/');
}
