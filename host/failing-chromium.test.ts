/*
 * Checks what happens when the browser fails to start: one more try, then a notification. A shell
 * script named by QUENBY_CHROMIUM fails a set number of times before it hands over to the real
 * browser. The display and the session bus are shared by the tests, while the script and its
 * counter get a new folder each time.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../testing/display';
import { startNotificationService } from '../testing/notification-service';
import { startSessionBus, type SessionBus } from '../testing/session-bus';
import { startTestHost } from '../testing/test-host';
import { findChromium } from './chromium';

let display: TestDisplay;
let bus: SessionBus;
let folder: string;
/**
 * Looked up while the module loads, before a test points QUENBY_CHROMIUM at the script that runs
 * it.
 */
const chromium = findChromium();

beforeAll(async () => {
  [display, bus] = await Promise.all([startDisplay(), startSessionBus({ keyring: false })]);
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
});
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-chromium-'));
  // Vitest runs a function returned from beforeEach after the test.
  return () => rm(folder, { recursive: true });
});
afterAll(() => Promise.all([display.stop(), bus.stop()]));

/** Takes the place of Chromium, which only works from the given start on. Gives the file that counts them. */
async function failUntil(start: number, lastWords = 'No room'): Promise<string> {
  const [program, starts] = ['chromium', 'starts'].map(name => join(folder, name)) as [
    string,
    string,
  ];
  // Each start adds an empty line, and wc counts them. With start = 2 the first run sees 1, prints
  // the last words and exits with 3; the second sees 2 and becomes the browser through exec.
  const lines = [
    '#!/bin/sh',
    `echo >> '${starts}'`,
    `[ $(wc -l < '${starts}') -lt ${start} ] && echo '${lastWords}' >&2 && exit 3`,
    `exec '${chromium}' "$@"`,
  ];
  await writeFile(program, lines.join('\n'));
  await chmod(program, 0o755);
  vi.stubEnv('QUENBY_CHROMIUM', program);
  return starts;
}

it('is started once more, and then has windows', async () => {
  const starts = await failUntil(2);
  const { open, stop } = await startTestHost(display.name);
  await open();
  expect(await readFile(starts, 'utf8')).toBe('\n\n');
  await stop();
});

it.each([
  ['No room', 'Chromium ended with 3'],
  ['No usable sandbox! You can try using --no-sandbox.', 'install Google Chrome'],
])('tells the person when that fails too: %s', async (lastWords, reason) => {
  // Has to listen before the host starts, or the notification would have nobody to receive it.
  const service = await startNotificationService(bus.address);
  // Works only from the third start on, so both the first try and the second one fail.
  await failUntil(3, lastWords);
  await expect(startTestHost(display.name)).rejects.toThrow(reason);
  const [news] = service.shown;
  expect(news).toMatchObject({
    title: 'This window could not be displayed.',
    body: expect.stringContaining(reason),
  });
  expect(news!.body).not.toContain('--no-sandbox');
  service.stop();
});
