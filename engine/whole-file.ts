import { createWriteStream } from 'node:fs';
import { rename, rm, utimes, writeFile } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** The disk is full, the folder is gone and the like. */
export class CannotWrite extends Error {}

/**
 * Writes a file that others are looking for: its name appears only once it is whole. What stood
 * there before stays until then.
 */
export async function writeWholeFile(
  path: string,
  content: Buffer | Readable,
  changedAt?: Date,
): Promise<void> {
  const unfinished = freeName(`${path}.unfinished`);
  writing.add(unfinished);
  try {
    if (Buffer.isBuffer(content)) await writeFile(unfinished, content);
    else await pipeline(content, createWriteStream(unfinished));
    if (changedAt) await utimes(unfinished, changedAt, changedAt);
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => undefined);
    const { errno, code } = error as NodeJS.ErrnoException;
    // Not the error itself: it names the path, and with it what the mail is about.
    throw errno === undefined ? error : new CannotWrite(`A file cannot be written: ${code}`);
  } finally {
    writing.delete(unfinished);
  }
}

const writing = new Set<string>();

/** The same file can be on its way twice: it was fetched ahead, and is needed now. */
function freeName(name: string): string {
  return writing.has(name) ? freeName(`${name}.`) : name;
}
