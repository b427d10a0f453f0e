import { randomBytes } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { resolve, sep } from 'node:path';

/** How much of a text is enough for a thumbnail. */
const TRUNCATED_LENGTH = 1000;

/**
 * Shows attachments in pages that nobody trusts, since what they draw comes from strangers. Such a
 * page reads the one attachment that it was opened for, and writes only where a window of the client
 * has allowed it, once.
 */
export class QuickPreview {
  private readonly outputPaths = new Map<string, string>();
  private readonly cacheFolder: string;

  constructor(configDirPath: string) {
    this.cacheFolder = resolve(configDirPath, 'files');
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

  /**
   * All that the page of one preview can ask for.
   *
   * @param filePath chosen by whoever opens the window, never by its page
   * @param capture gives a picture of the page as PNG
   */
  open(filePath: string, capture: () => Promise<Uint8Array>): AttachmentPreview {
    const attachment = () => this.withinCache(filePath);
    const readText = async () => readFile(attachment(), 'utf8');
    return {
      async previewFileAsString({ truncate = false } = {}) {
        const text = await readText();
        return truncate ? text.slice(0, TRUNCATED_LENGTH) : text;
      },
      previewFileAsBuffer: async () => readFile(attachment()),
      async previewFileAsDocumentHTML() {
        const { default: mammoth } = await import('mammoth');
        return (await mammoth.convertToHtml({ path: attachment() })).value;
      },
      async previewFileAsMarkdownHTML() {
        const { marked } = await import('marked');
        return marked.parse(await readText());
      },
      finishWithData: async (token, bytes) => writeFile(this.spend(token), bytes),
      finishCapture: async token => writeFile(this.spend(token), await capture()),
    };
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

export interface AttachmentPreview {
  previewFileAsString(options?: { readonly truncate?: boolean }): Promise<string>;
  previewFileAsBuffer(): Promise<Uint8Array>;
  /** Of a word processor's document. */
  previewFileAsDocumentHTML(): Promise<string>;
  previewFileAsMarkdownHTML(): Promise<string>;
  finishWithData(token: string, bytes: Uint8Array): Promise<void>;
  /** Writes what the page shows now. */
  finishCapture(token: string): Promise<void>;
}
