import { EventEmitter } from 'node:events';
import { mkdirSync, readFileSync, rmdirSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { KeptStorageFile } from './kept-storage-file';

const RULES = 'MailRules-V2';
const DIRTY = 'quenby.rules.dirty.ann@example.org';

let configDirPath: string;
let path: string;

beforeEach(async () => {
  configDirPath = await mkdtemp(join(tmpdir(), 'quenby-kept-'));
  path = join(configDirPath, 'kept-storage.json');
});
afterEach(() => rm(configDirPath, { recursive: true }));

/** The main process from its start to its end; `tell` is what its pages do. */
function start() {
  const pages = new Map<string, (window: unknown, ...args: unknown[]) => unknown>();
  const host = Object.assign(new EventEmitter(), {
    onPage: (channel: string, handler: () => unknown) => pages.set(channel, handler),
    onPageSync() {},
  });
  const file = new KeptStorageFile(configDirPath);
  file.answer(host as never);
  // Throws when nothing has registered for the channel, so a misspelt name fails the test.
  const tell = (channel: string, entries: object) => pages.get(channel)!({}, entries);
  return { file, tell, exit: () => host.emit('will-exit') };
}

it('begins with what the page has, and goes on from there', () => {
  const { file, tell, exit } = start();
  expect(file.entries()).toBeNull();
  // The other entries are still in the storage alone: with this one, a file would lack them.
  tell('kept-storage:change', { recipientWarningBlacklist: '[]' });
  expect(file.entries()).toBeNull();

  tell('kept-storage:begin', { [RULES]: 'old', [DIRTY]: '1' });
  tell('kept-storage:change', { [RULES]: 'new' });
  tell('kept-storage:change', { [DIRTY]: null });
  // The write is still waiting for its 100 ms; leaving does it at once.
  exit();
  expect(start().file.entries()).toEqual({ [RULES]: 'new' });
});

it.each(['waits', 'quits at once'])(
  'writes down what has changed on a full disk when the person has made room and %s',
  async next => {
    // Only these two are replaced, so that the delays pass without waiting.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    const { tell, exit } = start();
    mkdirSync(path); // nothing can take the place of a folder
    tell('kept-storage:begin', { [RULES]: 'new' });
    // The first try comes after 100 ms and fails, and the next is due 30 seconds later, so one
    // second sees exactly one warning.
    await vi.advanceTimersByTimeAsync(1000);
    expect(warn).toHaveBeenCalledOnce();
    rmdirSync(path);
    // Either the second try comes within this minute, or leaving writes at once, because the
    // failed write has left a timer pending.
    if (next === 'waits') await vi.advanceTimersByTimeAsync(60_000);
    else exit();
    vi.useRealTimers();
    warn.mockRestore();
    expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ [RULES]: 'new' });
  },
);

it('asks the page again when the file is damaged', async () => {
  await writeFile(path, '{"MailRules');
  expect(start().file.entries()).toBeNull();
});
