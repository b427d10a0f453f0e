import { hostOfWindow, isBrowser } from './current-platform';
import { askHost } from './host-requests';
import { withoutBrowserForm } from './missing-operations';
import type { Disposable } from '../utils/disposable';
import { readTextFile, watchFile } from './text-files';
import { webFiles } from './web-files';

/** Files of the person's computer, as far as they are open to us. */
export interface FilesBridge {
  exists(path: string): Promise<boolean>;
  read(path: string): Promise<Uint8Array>;
  readText(path: string): Promise<string>;
  /** Takes the place of what is there. */
  write(path: string, content: string | Uint8Array): Promise<void>;
  /** As `write`, for what must not get lost: a crash or power cut leaves the old content or the new. */
  replace(path: string, content: string | Uint8Array): Promise<void>;
  /** Rejects with the code "EEXIST" where there is a file already. */
  create(path: string, content: string | Uint8Array): Promise<void>;
  /** At the end of the file, which is made if it is missing. */
  append(path: string, content: string | Uint8Array): Promise<void>;
  remove(path: string): Promise<void>;
  /** The names of the files in a folder, but not of other folders. */
  listFiles(folder: string): Promise<readonly string[]>;
  /** Calls back after every change of a file, or of what lies in a folder. */
  watch(path: string, changed: () => void): Promise<Disposable>;
  /** With the missing folders above it. */
  makeFolder(path: string): Promise<void>;
  /**
   * For files that need not outlive this run. Only the person can read them. To be asked for each time: the system may
   * have cleared it away since.
   */
  temporaryFolder(): Promise<string>;
  /**
   * Where a file lies that the person has dropped or pasted. One that is no file yet, such as a copied
   * picture, becomes one with the given name.
   */
  pathOf(file: File, name: string): Promise<string>;
}

const hostFiles: FilesBridge = {
  exists: path => askHost('files:exists', path),
  read: path => askHost('files:read', path),
  readText: readTextFile,
  write: (path, content) => askHost('files:write', path, content),
  async replace(path, content) {
    const fresh = `${path}.new`;
    await askHost('files:write', fresh, content, { flush: true });
    await askHost('files:rename', fresh, path);
  },
  create: (path, content) => askHost('files:create', path, content),
  append: (path, content) => askHost('files:append', path, content),
  remove: path => askHost('files:remove', path),
  async listFiles(folder) {
    const names = await askHost('files:list', folder);
    const areFiles = await Promise.all(names.map(name => isFile(`${folder}/${name}`)));
    return names.filter((_name, index) => areFiles[index]);
  },
  watch: watchFile,
  makeFolder: path => askHost('files:make-folder', path),
  temporaryFolder: () => askHost('files:temporary-folder'),
  async pathOf(file, name) {
    const known = await hostOfWindow()!.pathOfFile(file);
    if (known) return known;
    const folder = `${hostOfWindow()!.boot.paths.temp}/-quenby-attachment-${crypto.randomUUID()}`;
    const path = `${folder}/${name}`;
    try {
      await hostFiles.temporaryFolder();
      await askHost('files:make-folder', folder);
      await askHost('files:write', path, new Uint8Array(await file.arrayBuffer()));
    } catch (error) {
      // Whoever takes the path tells the person that nothing is there.
      console.error(`A file without a place could not be written to ${path}`, error);
    }
    return path;
  },
};

/** False for what has gone meanwhile. */
async function isFile(path: string): Promise<boolean> {
  const facts = await askHost('files:stat', path).catch(() => null);
  return facts !== null && !facts.isFolder;
}

export const filesBridge: FilesBridge = isBrowser()
  ? { ...withoutBrowserForm(hostFiles), ...webFiles }
  : hostFiles;
