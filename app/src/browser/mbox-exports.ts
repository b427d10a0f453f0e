import { isAbsolute, join, resolve } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { MboxExportManifest } from '../platform/application-requests';
import { readMboxExportManifest } from './mbox-export';

/** Exports work beside the file that the person has chosen, in a folder and a file named alike. */
const STAGING = /\.[a-z0-9]+-[a-z0-9]+\.partial$/;

/** Writes messages into mbox files for the pages, beside the main thread, which all windows depend on. */
export class MboxExports {
  constructor(private readonly resourcePath: string) {}

  async manifest(stagingDir: string): Promise<MboxExportManifest | null> {
    return readMboxExportManifest(checked(stagingDir));
  }

  async append(
    stagingDir: string,
    mboxPath: string,
    exportedCount: number | null,
  ): Promise<number> {
    const folder = checked(stagingDir);
    if (resolve(mboxPath) !== folder.replace(/partial$/, 'incomplete')) throw refusal(mboxPath);
    const worker = new Worker(join(this.resourcePath, 'mbox-export-worker.js'), {
      workerData: [folder, resolve(mboxPath), exportedCount],
    });
    return new Promise((done, fail) => worker.once('message', done).once('error', fail));
  }
}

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
