import { access, mkdir, rename, rm, stat } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { MboxExportManifest } from '../platform/application-requests';
import { readMboxExportManifest } from './mbox-export';

/** Exports work beside the file that the person has chosen, in a folder and a file named alike. */
const STAGING = /\.[a-z0-9]+-[a-z0-9]+\.partial$/;

/** Writes messages into mbox files for the pages, beside the main thread, which all windows depend on. */
export class MboxExports {
  private lastWork: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly resourcePath: string,
    /** Throws for a file that the person has not chosen. */
    private readonly checkWriting: (path: string) => string,
  ) {}

  async start(mboxPath: string): Promise<string> {
    const token = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8) || '0'}`;
    const folder = `${this.checkWriting(mboxPath)}.${token}.partial`;
    await mkdir(folder, { recursive: true, mode: 0o700 });
    return folder;
  }

  async isUnderWay(stagingDir: string): Promise<boolean> {
    return exists(checked(stagingDir));
  }

  async manifest(stagingDir: string): Promise<MboxExportManifest | null> {
    return readMboxExportManifest(checked(stagingDir));
  }

  async append(
    stagingDir: string,
    mboxPath: string,
    exportedCount: number | null,
  ): Promise<number> {
    const folder = checked(stagingDir);
    if (resolve(mboxPath) !== workingFileOf(folder)) throw refusal(mboxPath);
    return this.inTurn(() => this.write(folder, exportedCount));
  }

  /** Only an export that was started here has a folder, and that folder says which file was chosen. */
  async finish(stagingDir: string, isWhole: boolean): Promise<void> {
    const folder = checked(stagingDir);
    return this.inTurn(async () => {
      // Asked for twice, and done.
      if (!(await exists(folder))) return;
      const working = workingFileOf(folder);
      const chosen = folder.replace(STAGING, '');
      // An earlier run may have stopped between the last two steps.
      const isInPlace =
        (await readMboxExportManifest(folder)) !== null &&
        !(await exists(working)) &&
        (await exists(chosen));
      if (!isInPlace) {
        await this.write(folder, null);
        if (isWhole) await putInPlace(working, chosen);
      }
      await rm(folder, { recursive: true, force: true });
    });
  }

  async discard(stagingDir: string): Promise<void> {
    const folder = checked(stagingDir);
    return this.inTurn(async () => {
      await rm(workingFileOf(folder), { force: true }).catch(() => {});
      await rm(folder, { recursive: true, force: true });
    });
  }

  private write(folder: string, exportedCount: number | null): Promise<number> {
    const worker = new Worker(join(this.resourcePath, 'mbox-export-worker.js'), {
      workerData: [folder, workingFileOf(folder), exportedCount],
    });
    return new Promise((done, fail) => worker.once('message', done).once('error', fail));
  }

  /**
   * A window that is loaded again asks anew while its last request still runs. Two that write the same
   * file at once would leave gaps in it.
   */
  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.lastWork.then(work);
    this.lastWork = result.catch(() => {});
    return result;
  }
}

/** An empty folder must not take the place of mail that was exported earlier. */
async function putInPlace(working: string, chosen: string): Promise<void> {
  const { size } = await stat(working);
  if (size === 0 && (await exists(chosen))) await rm(working);
  else await rename(working, chosen);
}

const workingFileOf = (folder: string) => folder.replace(/partial$/, 'incomplete');

const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

/** Pages name no other places: what is in such a folder is moved away. */
function checked(stagingDir: string): string {
  if (!isAbsolute(stagingDir) || !STAGING.test(resolve(stagingDir))) throw refusal(stagingDir);
  return resolve(stagingDir);
}

function refusal(path: string): Error {
  return Object.assign(new Error(`EACCES: permission denied, export '${path}'`), {
    code: 'EACCES',
  });
}
