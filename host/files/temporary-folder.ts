import { randomUUID } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { access, chmod, copyFile, lstat, mkdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';

/** A slow program may still be starting when we end, and not yet have read the file that it was started for. */
const LONGEST_START_MS = 60_000;

/**
 * The program's own folder for files that need not outlive this run. It lies in the system's folder for such files,
 * which may be cleared at any time, also while we run.
 */
export class TemporaryFolder {
  readonly path = mkdtempSync(join(tmpdir(), 'quenby-'));
  /** By the path of the original, and when that was changed: another device may put another file into its draft. */
  private readonly copies = new Map<string, Promise<string>>();
  private lastHandedOut = -Infinity;

  /** For whoever is about to write there. */
  async make(): Promise<string> {
    await mkdir(this.path, { mode: 0o700 }).catch(error => {
      if (error.code !== 'EEXIST') throw error;
    });
    // Once it has been cleared away, somebody else on this computer can take its name.
    const { uid } = await lstat(this.path);
    if (uid !== process.getuid?.()) throw new Error(`${this.path} belongs to somebody else`);
    return this.path;
  }

  /**
   * The file as other programs get it. They can save neither into it nor beside it, where it would be lost, and so ask
   * for another place. Whoever opens a file again gets the same copy: their program would show an empty form beside
   * the one that they are filling in.
   */
  async readOnlyCopy(original: string): Promise<string> {
    const version = `${original} ${(await stat(original)).mtimeMs}`;
    const copy = ifThere(this.copies.get(version)).then(path => path ?? this.copy(original));
    this.copies.set(version, copy);
    this.lastHandedOut = performance.now();
    return copy;
  }

  async remove(): Promise<void> {
    for (const copy of this.copies.values()) {
      const path = await ifThere(copy);
      if (path) await chmod(dirname(path), 0o700);
    }
    // Then it is left to the system.
    if (performance.now() - this.lastHandedOut < LONGEST_START_MS) return;
    await rm(this.path, { recursive: true, force: true });
  }

  private async copy(original: string): Promise<string> {
    const folder = join(await this.make(), `opened-${randomUUID()}`);
    const path = join(folder, basename(original));
    await mkdir(folder, { mode: 0o700 });
    await copyFile(original, path);
    await chmod(path, 0o400);
    await chmod(folder, 0o500);
    return path;
  }
}

async function ifThere(copy: Promise<string> | undefined): Promise<string | null> {
  try {
    const path = await copy;
    if (path === undefined) return null;
    await access(path);
    return path;
  } catch {
    return null;
  }
}
