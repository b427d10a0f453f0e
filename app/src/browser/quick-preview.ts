import { randomBytes } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { basename, join, resolve, sep } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import { PAGE_ORIGIN } from '../../../host/page-origin';
import type { InterfaceLanguages } from '../platform/app-boot';
import type {
  AttachmentToPreview,
  PreviewChannels,
  PreviewSettings,
} from '../platform/quick-preview';

const SIZE = { width: 820, height: 900 };
/** Of the screen's height: the window has a title bar too. */
const TALLEST = 0.9;
/** How much of a text is enough for a thumbnail. */
const TRUNCATED_LENGTH = 1000;
const LONGEST_CONVERSION = 20_000;
/** A small file can unpack into more than there is room for. */
const MOST_MEMORY_MB = 512;
/** At how much it has become, in milliseconds. */
const BETWEEN_LOOKS = 100;

interface Places {
  readonly resourcePath: string;
  readonly configDirPath: string;
}

interface PreviewWindow {
  /** Gives a picture of the page as PNG. */
  readonly capture: () => Promise<Uint8Array>;
  /** Asks the person where to save a file. */
  readonly choosePath: (name: string) => Promise<string | undefined>;
}

/**
 * Shows attachments in windows whose pages nobody trusts, since what they draw comes from strangers. Such a
 * page reads the one attachment that it was opened for, and writes only where the person has just chosen, or where
 * a window of the client has allowed it, once.
 */
export class QuickPreview {
  private readonly outputPaths = new Map<string, string>();
  /** By the path of what they show. */
  private readonly windows = new Map<string, HostWindow>();
  private readonly cacheFolder: string;

  constructor(private readonly places: Places) {
    this.cacheFolder = resolve(places.configDirPath, 'files');
  }

  /** Allows one result to be written to this path. Only windows of the client may ask. */
  generateToken(outputPath: string): string {
    const token = randomBytes(32).toString('hex');
    this.outputPaths.set(token, outputPath);
    return token;
  }

  cleanupToken(token: string): void {
    this.outputPaths.delete(token);
  }

  /** In a window of its own, which comes forward when somebody asks once more. Gives the window if it is a new one. */
  open(
    host: Pick<DesktopHost, 'createAuxiliaryWindow' | 'dialogs' | 'screens'>,
    { path, ...file }: AttachmentToPreview,
    languages: InterfaceLanguages,
  ): HostWindow | undefined {
    const former = this.windows.get(path);
    if (former) {
      former.focus();
      return undefined;
    }
    const loadSettings: PreviewSettings = { file, languages };
    const { workArea } = host.screens.find(screen => screen.isPrimary)!;
    const window = host.createAuxiliaryWindow({
      address: `${PAGE_ORIGIN}/quick-preview.html`,
      title: file.name,
      width: Math.min(SIZE.width, workArea.width),
      height: Math.min(SIZE.height, Math.round(workArea.height * TALLEST)),
      loadSettings: { ...loadSettings },
      answers: this.answersFor(path, {
        capture: () => window.capture(),
        choosePath: defaultPath => host.dialogs.save({ defaultPath }, window, file.isDark),
      }),
    });
    this.windows.set(path, window);
    window.once('closed', () => this.windows.delete(path));
    window.once('page-loaded', () => {
      window.show();
      window.focus();
    });
    return window;
  }

  /**
   * All that the page of one preview can ask for.
   *
   * @param path chosen by whoever opens the window, never by its page
   */
  answersFor(path: string, { capture, choosePath }: PreviewWindow): PreviewChannels {
    const asHTML = async () => this.asHTML(this.withinCache(path));
    return {
      'quickpreview:previewFileAsString': async ({ truncate = false } = {}) => {
        const text = await readFile(this.withinCache(path), 'utf8');
        return truncate ? text.slice(0, TRUNCATED_LENGTH) : text;
      },
      'quickpreview:previewFileAsBuffer': async () => readFile(this.withinCache(path)),
      'quickpreview:previewFileAsDocumentHTML': asHTML,
      'quickpreview:previewFileAsMarkdownHTML': asHTML,
      'quickpreview:saveFile': async (name, bytes) => {
        const chosen = await choosePath(basename(name));
        if (chosen) await writeFile(chosen, bytes);
      },
      'quickpreview:finishWithData': async (token, bytes) => writeFile(this.spend(token), bytes),
      'quickpreview:finishCapture': async token => writeFile(this.spend(token), await capture()),
    };
  }

  /** Beside the main thread, which all windows depend on. Fails when it takes too much. */
  private async asHTML(path: string): Promise<string> {
    const worker = new Worker(join(this.places.resourcePath, 'quick-preview-worker.js'), {
      workerData: path,
      resourceLimits: { maxOldGenerationSizeMb: MOST_MEMORY_MB },
    });
    const timer = setTimeout(() => void worker.terminate(), LONGEST_CONVERSION);
    // The limit of a worker doesn't count its buffers.
    const { rss } = process.memoryUsage;
    const most = rss() + MOST_MEMORY_MB * 2 ** 20;
    const watch = setInterval(() => rss() > most && void worker.terminate(), BETWEEN_LOOKS);
    try {
      return await new Promise((done, fail) => {
        worker.once('message', done);
        worker.once('error', fail);
        worker.once('exit', () => fail(new Error(`${path} could not be turned into a page`)));
      });
    } finally {
      clearTimeout(timer);
      clearInterval(watch);
    }
  }

  private spend(token: string): string {
    const path = this.outputPaths.get(token);
    if (path === undefined) throw new Error('Invalid or expired preview token');
    this.outputPaths.delete(token);
    return this.withinCache(path);
  }

  private withinCache(path: string): string {
    const resolved = resolve(path);
    if (!resolved.startsWith(this.cacheFolder + sep)) {
      throw new Error(`Quick preview cannot access this directory: ${path}`);
    }
    return resolved;
  }
}
