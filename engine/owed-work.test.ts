import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ConnectionLost } from './connection/server-connection';
import type { EngineLog } from './log';
import { OwedWork } from './owed-work';

const log = { write() {} } as unknown as EngineLog;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['soon after the line broke', new ConnectionLost('Lost'), undefined, 22],
  ['seldom when the server does not want it', new Error('No room'), undefined, 4],
  ['as often as it is done anyway', new Error('No such calendar'), 100_000, 8],
])('tries again %s', async (_name, failure, longestWait, timesInTenMinutes) => {
  const work = vi.fn(() => Promise.reject(failure));
  const owed = new OwedWork('Test', log, work, longestWait);
  owed.start();
  await vi.advanceTimersByTimeAsync(600_000);
  owed.end();
  expect(work).toHaveBeenCalledTimes(timesInTenMinutes);
});

/** Drafts by their names, each with the second from which on it can be saved. */
class Drafts extends OwedWork {
  readonly tries: [name: string, second: number][] = [];

  constructor(private readonly owed: Map<string, number>) {
    super('Test', log, async () => {
      const due = [...owed.keys()].filter(name => (owed.get(name) ?? 0) <= second());
      await this.doEach(
        due,
        name => name,
        async name => this.save(name),
      );
      const later = [...owed.values()].filter(time => time > second());
      return later.length > 0 ? (Math.min(...later) - second()) * 1000 : undefined;
    });
  }

  private save(name: string): void {
    this.tries.push([name, second()]);
    if (name === 'refused') throw new Error('The server does not take it');
    this.owed.delete(name);
  }
}

const second = () => Math.round(performance.now() / 1000);

it('saves a draft in time beside one that the server never takes', async () => {
  const start = second();
  const owed = new Map([['refused', start]]);
  const drafts = new Drafts(owed);
  drafts.start();
  await vi.advanceTimersByTimeAsync(200_000);
  owed.set('other', start + 210);
  drafts.start();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(drafts.tries.map(([name, time]) => [name, time - start])).toEqual([
    ...[0, 5, 35, 155].map(time => ['refused', time]),
    ['other', 210],
  ]);

  // Deleted by the person: then there is nothing more to try.
  owed.clear();
  await vi.advanceTimersByTimeAsync(900_000);
  expect(vi.getTimerCount()).toBe(0);
});
