/*
 * Answers the `files:` requests of the pages with operations of `node:fs`. Paths to be read or
 * written go through `places.check` first, which throws EACCES for a closed place and else returns
 * the plain path that is then used. Temporary files are left to TemporaryFolder, and changes to
 * `watchPath`, whose watches are kept here by number until the page ends them or goes away itself.
 */
import { constants } from 'node:fs';
import * as fs from 'node:fs/promises';
import { findDownloadFolder } from '../dialogs/places';
import type { PageServices } from '../page-services';
import { userFileMode } from '../user-programs';
import { watchPath } from './file-watch';
import type { OpenPlaces } from './open-places';
import type { TemporaryFolder } from './temporary-folder';

/** Files hold mail, so they are for the person alone. */
const FILE_MODE = 0o600;
const FOLDER_MODE = 0o700;

/** Reads and writes files for the pages, in the places that are open to them. */
export function answerFileRequests(
  pages: PageServices,
  places: OpenPlaces,
  temporary: TemporaryFolder,
) {
  const readable = (path: string) => places.check(path, 'read');
  const writable = (path: string) => places.check(path, 'write');

  pages.answer('files:exists', async (_window, path) => {
    const facts = await fs.stat(path).catch(() => null);
    if (facts?.isDirectory()) return true;
    return facts !== null && isOpenForReading(places, path);
  });
  pages.answer('files:stat', async (_window, path) => {
    const facts = await fs.stat(readable(path));
    return { size: facts.size, isFolder: facts.isDirectory(), modifiedAt: facts.mtimeMs };
  });
  pages.answer('files:read', (_window, path, { lastBytes } = {}) =>
    lastBytes === undefined ? fs.readFile(readable(path)) : readEnd(readable(path), lastBytes),
  );
  // The mode counts only when the file is created; one that exists is overwritten and keeps its
  // own.
  pages.answer('files:write', (_window, path, content, { flush } = {}) =>
    fs.writeFile(writable(path), content, { mode: FILE_MODE, flush }),
  );
  // With `wx` this fails with EEXIST if the path is taken, so nothing is ever overwritten.
  pages.answer('files:create', (_window, path, content) =>
    fs.writeFile(writable(path), content, { mode: FILE_MODE, flag: 'wx' }),
  );
  pages.answer('files:append', (_window, path, content) =>
    fs.appendFile(writable(path), content, { mode: FILE_MODE }),
  );
  pages.answer('files:make-folder', async (_window, path) => {
    await fs.mkdir(writable(path), { recursive: true, mode: FOLDER_MODE });
  });
  pages.answer('files:copy', async (_window, from, to, { flush } = {}) => {
    // Shares the content on disk where the file system can.
    await fs.copyFile(readable(from), writable(to), constants.COPYFILE_FICLONE);
    // The copy would have the mode of the original, which may be closed to others, or to changes.
    await setMode(to, userFileMode());
    // Comes after the mode is set: `flushFile` opens the copy for writing, which a read-only mode
    // taken over from the original would prevent.
    if (flush) await flushFile(to);
  });
  pages.answer('files:set-usual-mode', (_window, path) => setMode(writable(path), userFileMode()));
  pages.answer('files:read-only-copy', (_window, path) => temporary.readOnlyCopy(readable(path)));
  pages.answer('files:temporary-folder', () => temporary.make());
  pages.answer('files:download-folder', () => findDownloadFolder());
  pages.answer('files:copy-tree', (_window, from, to) =>
    fs.cp(readable(from), writable(to), { recursive: true }),
  );
  // The old path has to be writable too, since renaming takes the file away from there.
  pages.answer('files:rename', (_window, from, to) => fs.rename(writable(from), writable(to)));
  pages.answer('files:remove', async (_window, path) => {
    const place = writable(path);
    // `lstat` doesn't follow links, so a link to a folder is itself unlinked and the folder stays.
    // `rmdir` refuses a folder that still holds something.
    if ((await fs.lstat(place)).isDirectory()) await fs.rmdir(place);
    else await fs.unlink(place);
  });
  pages.answer('files:remove-tree', (_window, path) =>
    fs.rm(writable(path), { recursive: true, force: true }),
  );
  pages.answer('files:list', (_window, folder) => fs.readdir(readable(folder)));

  // How to end each running watch, by its number. Numbers count up across all windows and are not
  // used again, so a late `files:changed` cannot be taken for news of a newer watch.
  const watches = new Map<number, () => void>();
  let lastWatch = 0;
  pages.answer('files:watch', async (window, path) => {
    const watch = ++lastWatch;
    const stop = watchPath(readable(path), name =>
      pages.tell(window, 'files:changed', watch, name),
    );
    const keepPage = pages.whenPageEnds(window, () => end());
    // Runs when the page ends or asks for it, whichever is first. It takes the entry out of the
    // map, so a later `files:unwatch` with the same number finds nothing and does nothing.
    const end = () => {
      keepPage();
      watches.delete(watch);
      stop();
    };
    watches.set(watch, end);
    return watch;
  });
  pages.hear('files:unwatch', (_window, watch) => watches.get(watch)?.());
}

function isOpenForReading(places: OpenPlaces, path: string): boolean {
  try {
    places.check(path, 'read');
    return true;
  } catch {
    return false;
  }
}

/** Some network drives and memory cards know no modes. The file is as good without. */
async function setMode(path: string, mode: number): Promise<void> {
  await fs.chmod(path, mode).catch(() => {});
}

async function flushFile(path: string): Promise<void> {
  // `r+` allows writing but leaves the content alone, where `w` would empty the file.
  const file = await fs.open(path, 'r+');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** For logs, which grow without end. */
async function readEnd(path: string, length: number): Promise<Uint8Array> {
  const file = await fs.open(path);
  try {
    const { size } = await file.stat();
    // Never more than the file holds and never less than nothing. Of 1000 bytes, a length of 300
    // reads from position 700, and a length of 5000 reads all from position 0.
    const bytes = Buffer.alloc(Math.min(size, Math.max(0, length)));
    const { bytesRead } = await file.read(bytes, 0, bytes.length, size - bytes.length);
    // If the file has become shorter since its size was taken, the unread rest of the buffer is
    // cut off.
    return bytes.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
