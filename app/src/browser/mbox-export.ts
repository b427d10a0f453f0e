import { constants } from 'node:fs';
import { open, readFile, readdir, rename, rm, stat, type FileHandle } from 'node:fs/promises';
import { join } from 'node:path';
import type { MboxExportManifest } from '../platform/application-requests';
import { mboxFromLine, senderFromEml, transformEmlToMbox } from '../services/mbox-text';

const MANIFEST = 'mbox-export-manifest.json';
const START: MboxExportManifest = {
  version: 1,
  mboxBytes: 0,
  consumedCount: 0,
  lastConsumedName: '',
};

/** So many are written before the disk has to confirm them. */
const MESSAGES_AT_ONCE = 50;

/** Null when there is none yet. */
export async function readMboxExportManifest(
  stagingDir: string,
): Promise<MboxExportManifest | null> {
  let text: string;
  try {
    text = await readFile(join(stagingDir, MANIFEST), 'utf8');
  } catch (error) {
    // Any other failure would start anew, and empty a file that is half written.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
  const manifest = parsed(text);
  if (manifest?.version !== 1 || typeof manifest.mboxBytes !== 'number') {
    throw new Error(`Unrecognized mbox export manifest in ${stagingDir}`);
  }
  return manifest;
}

function parsed(text: string): MboxExportManifest | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Moves messages that the sync engine has put into a folder to the end of an mbox file.
 *
 * @param exportedCount how many the engine has finished in all; null when it has finished them all
 * @returns how many are left
 */
export async function appendStagedMessages(
  stagingDir: string,
  mboxPath: string,
  exportedCount: number | null = null,
): Promise<number> {
  const recorded = await readMboxExportManifest(stagingDir);
  const manifest = recorded ?? START;
  const waiting = await waitingMessages(stagingDir, manifest);
  const count = exportedCount === null ? waiting.length : exportedCount - manifest.consumedCount;
  const batch = waiting.slice(0, Math.max(0, count));

  const length = await lengthOf(mboxPath);
  if (length < manifest.mboxBytes) {
    throw new Error(
      `The mbox file is shorter than the ${manifest.mboxBytes} bytes already exported — it was moved or modified while the export was running.`,
    );
  }
  const mbox = await open(mboxPath, constants.O_RDWR | constants.O_CREAT, 0o600);
  try {
    // What a crash has left half written comes once more.
    if (length > manifest.mboxBytes) await mbox.truncate(manifest.mboxBytes);
    let progress = manifest;
    for (let start = 0; start < batch.length; start += MESSAGES_AT_ONCE) {
      const names = batch.slice(start, start + MESSAGES_AT_ONCE);
      progress = await append(stagingDir, mbox, names, progress);
    }
  } finally {
    await mbox.close();
  }
  const hasChanged = length !== manifest.mboxBytes || manifest.consumedCount === 0;
  if (batch.length === 0 && hasChanged) await writeManifest(stagingDir, manifest);
  return waiting.length - batch.length;
}

/** Their names tell the order in which they were written. */
async function waitingMessages(
  stagingDir: string,
  { lastConsumedName }: MboxExportManifest,
): Promise<string[]> {
  const names = (await readdir(stagingDir)).filter(name => /\.eml$/i.test(name)).sort();
  // In the mbox file already; only their removal was interrupted.
  const done = names.filter(name => name <= lastConsumedName);
  await Promise.all(done.map(name => rm(join(stagingDir, name), { force: true })));
  return names.slice(done.length);
}

async function append(
  stagingDir: string,
  mbox: FileHandle,
  names: readonly string[],
  before: MboxExportManifest,
): Promise<MboxExportManifest> {
  let position = before.mboxBytes;
  for (const name of names) {
    const entry = await mboxEntry(join(stagingDir, name));
    for (let written = 0; written < entry.length;) {
      const { bytesWritten } = await mbox.write(
        entry,
        written,
        entry.length - written,
        position + written,
      );
      written += bytesWritten;
    }
    position += entry.length;
  }
  // In this order nothing gets lost or repeated, wherever it is interrupted.
  await mbox.sync();
  const progress: MboxExportManifest = {
    version: 1,
    mboxBytes: position,
    consumedCount: before.consumedCount + names.length,
    lastConsumedName: names.at(-1)!,
  };
  await writeManifest(stagingDir, progress);
  await Promise.allSettled(names.map(name => rm(join(stagingDir, name))));
  return progress;
}

async function mboxEntry(path: string): Promise<Buffer> {
  const [bytes, { mtime }] = await Promise.all([readFile(path), stat(path)]);
  // One character for each byte: messages are in many encodings, and stay as they are.
  const raw = bytes.toString('latin1');
  const entry = mboxFromLine(senderFromEml(raw), mtime) + transformEmlToMbox(raw);
  return Buffer.from(`${entry}\n`, 'latin1');
}

async function writeManifest(stagingDir: string, manifest: MboxExportManifest): Promise<void> {
  const path = join(stagingDir, MANIFEST);
  const fresh = await open(`${path}.tmp`, 'w', 0o600);
  try {
    await fresh.writeFile(JSON.stringify(manifest));
    await fresh.sync();
  } finally {
    await fresh.close();
  }
  await rename(`${path}.tmp`, path);
  await syncFolder(stagingDir).catch(() => {}); // not every file system can
}

async function syncFolder(path: string): Promise<void> {
  const folder = await open(path, 'r');
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}

async function lengthOf(path: string): Promise<number> {
  try {
    return (await stat(path)).size;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return 0;
    throw error;
  }
}
