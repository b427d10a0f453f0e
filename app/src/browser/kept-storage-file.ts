import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DesktopHost } from '../../../host/contract';
import { isHash } from '../flux/models/utils/plain-objects';
import { isKept, type KeptEntries } from '../platform/kept-storage';
import { atomicWriteFileSync } from './atomic-write';
import { ClientPages } from './client-pages';

/** Sorted mail changes several entries in a row. */
const WRITE_AFTER_MS = 100;
/** After which a full disk may have room again. */
const TRY_AGAIN_AFTER_MS = 30_000;

/**
 * Holds what no page may lose from its storage, and has it in a file. What it holds is newer than that storage,
 * unless there was no file yet: then the first page of the main window tells what it has.
 */
export class KeptStorageFile {
  private readonly path: string;
  private held: Map<string, string> | null;
  private nextWrite: NodeJS.Timeout | undefined;

  constructor(configDirPath: string) {
    this.path = join(configDirPath, 'kept-storage.json');
    this.held = this.read();
  }

  /** Null when the page is to tell. */
  entries(): KeptEntries | null {
    return this.held && Object.fromEntries(this.held);
  }

  answer(host: Pick<DesktopHost, 'onPage' | 'onPageSync' | 'once'>) {
    const pages = new ClientPages(host);
    pages.hear('kept-storage:begin', (_window, entries) => this.begin(entries));
    pages.hear('kept-storage:change', (_window, changes) => this.change(changes));
    // Whoever has made room may quit before the next try.
    host.once('will-exit', () => this.nextWrite && this.write());
  }

  private begin(entries: KeptEntries) {
    if (this.held) return;
    this.held = new Map();
    this.change(entries);
  }

  private change(changes: Readonly<Record<string, string | null>>) {
    // Until then the storage has all of them.
    if (!this.held) return;
    for (const [key, value] of Object.entries(changes)) {
      if (!isKept(key)) throw new Error(`kept-storage:change - ${key} is not kept`);
      if (value === null) this.held.delete(key);
      else this.held.set(key, value);
    }
    this.writeIn(WRITE_AFTER_MS);
  }

  private writeIn(milliseconds: number) {
    clearTimeout(this.nextWrite);
    this.nextWrite = setTimeout(() => this.write(), milliseconds);
  }

  private write() {
    clearTimeout(this.nextWrite);
    this.nextWrite = undefined;
    try {
      atomicWriteFileSync(this.path, JSON.stringify(this.entries()));
    } catch (error) {
      console.warn('[kept-storage] could not be written, trying again later:', error);
      this.writeIn(TRY_AGAIN_AFTER_MS);
    }
  }

  private read(): Map<string, string> | null {
    try {
      const entries: unknown = JSON.parse(readFileSync(this.path, 'utf8'));
      if (!isHash(entries)) return null;
      return new Map(Object.entries(entries).map(([key, value]) => [key, String(value)]));
    } catch {
      return null; // the first start, or a file that was damaged: the storage is still there
    }
  }
}
