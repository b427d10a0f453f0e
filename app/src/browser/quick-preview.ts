import { join, resolve, sep } from 'node:path';
import { Worker } from 'node:worker_threads';

const LIMIT_MS = 20_000;
/** A small file can unpack into more than there is room for. */
const MOST_MEMORY_MB = 512;

interface Places {
  readonly resourcePath: string;
  readonly configDirPath: string;
}

/** Makes pages of attachments that a window cannot read itself, and of no other files. */
export class QuickPreview {
  private readonly cacheFolder: string;

  constructor(private readonly places: Places) {
    this.cacheFolder = resolve(places.configDirPath, 'files');
  }

  /** Beside the main thread, which all windows depend on. Fails when it takes too much. */
  async asHTML(path: string): Promise<string> {
    const worker = new Worker(join(this.places.resourcePath, 'quick-preview-worker.js'), {
      workerData: this.withinCache(path),
      resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
    });
    const timer = setTimeout(() => void worker.terminate(), LIMIT_MS);
    try {
      return await new Promise((done, fail) => {
        worker.once('message', done);
        worker.once('error', fail);
        worker.once('exit', () => fail(new Error(`${path} could not be turned into a page`)));
      });
    } finally {
      clearTimeout(timer);
    }
  }

  private withinCache(path: string): string {
    const resolved = resolve(path);
    if (!resolved.startsWith(this.cacheFolder + sep)) {
      throw new Error(`Quick preview cannot access this directory: ${path}`);
    }
    return resolved;
  }
}
