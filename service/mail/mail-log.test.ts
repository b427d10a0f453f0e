import { cpSync, mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MailLog } from './mail-log';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'quenby-log-'))));
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

it('gives no number a second time once an old copy has been put back', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const [live, copy] = [join(folder, 'live'), join(folder, 'copy')];
  mkdirSync(live);
  const open = () => {
    const log = MailLog.open(live);
    const isComplete = !log.mayLackLines;
    if (!isComplete) log.restart();
    return { log, isComplete };
  };

  const first = open();
  first.log.append(['{"mail":1}']);
  first.log.close();
  cpSync(live, copy, { recursive: true });
  vi.advanceTimersByTime(5000);
  const second = open();
  second.log.append(['{"mail":2}', '{"mail":3}']);
  const seen = second.log.head;
  second.log.close();

  vi.advanceTimersByTime(3_600_000);
  rmSync(live, { recursive: true });
  cpSync(copy, live, { recursive: true });
  const third = open();
  third.log.append(['{"mail":4}', '{"mail":5}', '{"mail":6}']);
  expect([first, second, third].map(({ isComplete }) => isComplete)).toEqual([true, true, false]);
  expect(third.log.reaches(seen)).toBe(false);
  third.log.close();
});

it('keeps what was printed for a month, and gives its room back after that', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const log = MailLog.open(folder);
  const size = () => statSync(join(folder, 'lines.db')).size;
  log.append(Array.from({ length: 200 }, () => 'newsletter '.repeat(5000)));
  const seen = log.head;
  log.append(['{"mail":1}']);
  vi.advanceTimersByTime(30 * 86_400_000);
  log.forgetOld();
  expect(log.reaches(seen)).toBe(true);
  vi.advanceTimersByTime(2 * 86_400_000);
  log.append(['{"mail":2}']);
  log.forgetOld();
  // Whoever has seen all but the last need not begin anew.
  expect([log.reaches(seen), log.reaches(log.head - 1)]).toEqual([false, true]);
  log.close();
  expect(size()).toBeLessThan(200_000);
});

it('leaves it to another thread to wait for the disk while a mailbox is read', () => {
  const log = MailLog.open(folder);
  for (let time = 0; time < 20; time++) log.append(Array(10).fill('newsletter '.repeat(5000)));
  // All of it is in SQLite's log, from where only that thread copies it.
  expect(statSync(join(folder, 'lines.db')).size).toBeLessThan(1_000_000);
  log.close();
});

it('goes on counting where it was once all lines are forgotten', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const log = MailLog.open(folder);
  log.append(['{"mail":1}', '{"mail":2}']);
  const seen = log.head;
  vi.advanceTimersByTime(32 * 86_400_000);
  log.forgetOld();
  log.close();
  const next = MailLog.open(folder);
  expect([next.mayLackLines, next.head]).toEqual([false, seen]);
  next.close();
});

it('leaves no gap that nobody would notice when the clock was wrong for a while', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const log = MailLog.open(folder);
  const now = Date.now();
  log.append(['{"mail":1}']);
  const seen = log.head;
  vi.setSystemTime(0);
  log.append(['{"mail":2}']);
  vi.setSystemTime(now);
  log.append(['{"mail":3}']);
  log.forgetOld();
  expect([log.reaches(seen), log.reaches(log.head - 1)]).toEqual([false, true]);
  log.close();
});
