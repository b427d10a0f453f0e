import { randomBytes } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { setTimeout } from 'node:timers/promises';
import type { SqliteFile } from './sqlite-file';

const BETWEEN_TRIES = 5000;
/** With less than this the next larger mail would fill the disk again. */
const ROOM_TO_GO_ON = 1_000_000;

/** Notices when nothing can be stored any more, and when there is room again. */
export class DiskWatch {
  private isWaiting = false;
  private readonly ending = new AbortController();

  /** `probe`: the path of a file that is written to find out, and removed at once. */
  constructor(
    files: readonly SqliteFile[],
    private readonly probe: string,
    private readonly onChange: (isFull: boolean) => void,
  ) {
    for (const file of files) file.onNoRoom = () => void this.waitForRoom();
  }

  end(): void {
    this.ending.abort();
  }

  private async waitForRoom(): Promise<void> {
    if (this.isWaiting) return;
    this.isWaiting = true;
    this.onChange(true);
    await roomOnDisk(this.probe, this.ending.signal);
    this.isWaiting = false;
    if (!this.ending.signal.aborted) this.onChange(false);
  }
}

/** Resolves once there is room again, or nobody waits for that any more. */
export async function roomOnDisk(probe: string, signal: AbortSignal): Promise<void> {
  do {
    await setTimeout(BETWEEN_TRIES, undefined, { signal }).catch(() => undefined);
  } while (!signal.aborted && !(await canWrite(probe)));
}

async function canWrite(probe: string): Promise<boolean> {
  try {
    // Random, since some file systems store zeros without using any room.
    await writeFile(probe, randomBytes(ROOM_TO_GO_ON));
    return true;
  } catch {
    return false;
  } finally {
    await rm(probe, { force: true }).catch(() => undefined);
  }
}
