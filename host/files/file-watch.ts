import { statSync, watch } from 'node:fs';
import { basename, dirname } from 'node:path';

/** One change is reported by the system as several, some of them while it is still under way. */
const QUIET_MS = 50;

/**
 * Calls back with a file's name after it has changed: the watched file, or one in the watched
 * folder. Returns the function that ends the watch.
 */
export function watchPath(path: string, changed: (name: string) => void): () => void {
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
  const timers = new Map<string, NodeJS.Timeout>();
  // Many programs save by putting a new file in the place of the old one, and only the folder
  // outlives that.
  const watcher = watch(isFolder ? path : dirname(path), (_event, name) => {
    if (!name || (!isFolder && name !== basename(path))) return;
    clearTimeout(timers.get(name));
    const timer = setTimeout(() => {
      timers.delete(name);
      changed(name);
    }, QUIET_MS);
    timers.set(name, timer);
  });
  // The folder itself was removed; there is nothing left to report.
  watcher.on('error', () => watcher.close());
  return () => {
    watcher.close();
    for (const timer of timers.values()) clearTimeout(timer);
  };
}
