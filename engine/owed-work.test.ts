import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ConnectionLost } from './connection/server-connection';
import type { EngineLog } from './log';
import { OwedWork } from './owed-work';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['soon after the line broke', new ConnectionLost('Lost'), 22],
  ['seldom when the server does not want it', new Error('No room'), 4],
])('tries again %s', async (_name, failure, timesInTenMinutes) => {
  const work = vi.fn(() => Promise.reject(failure));
  const owed = new OwedWork('Test', { write() {} } as unknown as EngineLog, work);
  owed.start();
  await vi.advanceTimersByTimeAsync(600_000);
  owed.end();
  expect(work).toHaveBeenCalledTimes(timesInTenMinutes);
});
