/*
 * Walks one folder through the cases in which the trial write is skipped, fails or succeeds. A
 * link from the trial file to /dev/full plays the full disk, since writing there ends in ENOSPC.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { keptStoragePath, requireRoomForStorage } from './room-for-storage';

it('lets no full disk take the only copy of the mail rules', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quenby-room-'));
  const trial = join(folder, 'room.tmp');
  const start = (isFull: boolean) => () => {
    if (isFull) symlinkSync('/dev/full', trial);
    requireRoomForStorage(folder);
  };
  try {
    start(false)(); // the very first one
    mkdirSync(join(folder, 'browser'));
    expect(start(true)).toThrow(expect.objectContaining({ code: 'ENOSPC' }));
    // The failed start has removed the link, or this one would fail as well.
    start(false)();
    expect(existsSync(trial)).toBe(false);
    writeFileSync(keptStoragePath(folder), '{}');
    start(true)();
  } finally {
    rmSync(folder, { recursive: true });
  }
});
