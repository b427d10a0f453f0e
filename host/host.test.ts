import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, readdirSync, readlinkSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium as browserTool } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../testing/display';
import { findFreePort } from '../testing/free-port';
import { buildNodeProgram } from '../testing/node-program';
import { startTestHost, type TestHost } from '../testing/test-host';
import { lockConfiguration } from './single-instance';

// Each test starts Chromium more than once.
vi.setConfig({ testTimeout: 90_000 });

let display: TestDisplay;
let tested: TestHost;

beforeAll(async () => {
  display = await startDisplay();
  vi.stubEnv('QUENBY_DEBUGGING_PORT', '0');
});
beforeEach(async () => {
  tested = await startTestHost(display.name);
});
afterEach(() => tested.stop());
afterAll(() => display.stop());

/** Chromium marks its profile with its process id. */
function chromiumOf(configDirPath: string): number {
  return Number(
    readlinkSync(join(configDirPath, 'browser', 'SingletonLock'))
      .split('-')
      .at(-1),
  );
}

/** The processes of all pages, the hidden root page's among them. */
function pageProcessesOf(chromium: number): number[] {
  const all = readdirSync('/proc').map(Number).filter(Boolean);
  return all.filter(processId => {
    try {
      const sessionId = readFileSync(`/proc/${processId}/stat`, 'utf8')
        .split(') ')[1]!
        .split(' ')[3];
      const command = readFileSync(`/proc/${processId}/cmdline`, 'utf8');
      return Number(sessionId) === chromium && command.includes('--type=renderer');
    } catch {
      return false; // it has just ended
    }
  });
}

/** One that has ended may still be listed, until somebody asks how. */
function isRunning(processId: number): boolean {
  try {
    return !/\) Z /.test(readFileSync(`/proc/${processId}/stat`, 'utf8'));
  } catch {
    return false;
  }
}

it('quits when every page has saved its work, whatever box is open', async () => {
  const { host, configDirPath } = tested;
  const events: string[] = [];
  host.onPage('saved', (_window, name) => void events.push(`saved ${name}`));
  for (const name of ['before-quit', 'window-all-closed', 'will-exit'] as const) {
    host.on(name, () => events.push(name));
  }
  const draft = await tested.open({ loadSettings: { savingTime: 700, name: 'draft' } });
  const main = await tested.open({
    closesLast: true,
    loadSettings: { savingTime: 10, name: 'main' },
  });
  await tested.open();
  for (const window of host.windows) window.show();
  draft.window.on('close', event => event.preventDefault());
  const box = host.dialogs.messageBox({ message: 'Sure?', buttons: ['Yes', 'No'], cancelId: 1 });
  const processId = chromiumOf(configDirPath);

  host.quit();
  const somebody = { argv: [], workingDirectory: '/' };
  const nextStart = lockConfiguration(configDirPath, async () => somebody);
  expect(await tested.ended).toBe(0);
  expect((await box).response).toBe(1);
  expect(events).toEqual([
    ...['before-quit', 'saved draft', 'saved main'],
    ...['window-all-closed', 'will-exit'],
  ]);
  expect(main.window.isDestroyed).toBe(true);
  expect(isRunning(processId)).toBe(false);
  const lock = await nextStart;
  await lock.stopListening();
  lock.release();
});

it('quits also when somebody has kept a page from being loaded again', async () => {
  const { window, page } = await tested.open({ closesLast: true });
  await tested.open();
  await page.evaluate(`{
    const end = quenbyHost.onPrepareUnload(() => {
      end();
      globalThis.wasKept = true;
      return false;
    });
  }`);
  window.reload();
  await vi.waitFor(async () => expect(await page.evaluate('globalThis.wasKept')).toBe(true), 5000);
  tested.host.quit();
  expect(await tested.ended).toBe(0);
});

it('tells of a page that keeps the program from ending, though nobody sees it', async () => {
  const impatient = await startTestHost(display.name, { timeToAnswer: 300 });
  const { window, page } = await impatient.open();
  // Else it may hear of the end first, and goes.
  const isBusy = new Promise<void>(resolve => impatient.host.onPageSync('busy', () => resolve()));
  page.tell('Runtime.evaluate', { expression: `quenbyHost.sendSync('busy'); for (;;);` });
  await isBusy;
  impatient.host.quit();
  await once(window, 'unresponsive');
  window.destroy();
  expect(await impatient.ended).toBe(0);
  await impatient.stop();
});

it('has windows again after their processes were killed, or all of Chromium', async () => {
  const { host, configDirPath } = tested;
  const first = await tested.open();
  const reasons = once(first.window, 'page-gone');
  const victims = pageProcessesOf(chromiumOf(configDirPath));
  for (const processId of victims) process.kill(processId, 'SIGKILL');
  expect(await reasons).toEqual(['killed']);

  const { window } = await tested.open();
  process.kill(chromiumOf(configDirPath), 'SIGKILL');
  await once(host, 'windows-lost');
  expect(window.isDestroyed).toBe(true);
  const { page } = await tested.open({ loadSettings: { name: 'again' } });
  expect(await page.evaluate('quenbyHost.boot.loadSettings.name')).toBe('again');
});

it('goes on when its first window closes before there was another', async () => {
  const { host, configDirPath } = tested;
  const chromium = chromiumOf(configDirPath);
  const lost = vi.fn();
  host.on('windows-lost', lost);
  (await tested.open()).window.destroy();
  const { page } = await tested.open({ loadSettings: { name: 'next' } });
  expect(await page.evaluate('quenbyHost.boot.loadSettings.name')).toBe('next');
  expect(chromiumOf(configDirPath)).toBe(chromium);
  expect(lost).not.toHaveBeenCalled();
});

it('lets a browser-test tool attach to the windows of a developer build', async () => {
  const port = await findFreePort();
  vi.stubEnv('QUENBY_DEBUGGING_PORT', `${port}`);
  const atGivenPort = await startTestHost(display.name);
  vi.stubEnv('QUENBY_DEBUGGING_PORT', '0');
  expect(atGivenPort.host.debuggingPort).toBe(port);
  for (const { open, host } of [tested, atGivenPort]) {
    await open({ loadSettings: { name: 'driven' } });
    const browser = await browserTool.connectOverCDP(`http://127.0.0.1:${host.debuggingPort}`);
    const pages = browser.contexts()[0]!.pages();
    const driven = pages.find(page => page.url().includes('window=test'))!;
    expect(await driven.textContent('h1')).toContain('driven');
    await browser.close();
  }
  await atGivenPort.stop();
});

it('leaves nothing running when it is killed, and can start itself again', async () => {
  const program = await buildNodeProgram('testing/host-program.ts');
  const configDirPath = mkdtempSync(join(tmpdir(), 'quenby-killed-'));
  const start = async () => {
    const child = spawn(process.execPath, [program.path, configDirPath, tested.resourcePath], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(child.stdout, 'data');
    return child;
  };
  const killed = await start();
  const processId = chromiumOf(configDirPath);
  killed.kill('SIGKILL');
  await vi.waitFor(() => expect(isRunning(processId)).toBe(false), 20_000);

  const successful = await start();
  successful.kill('SIGUSR2');
  const secondRun = join(configDirPath, 'second-run');
  await vi.waitFor(() => expect(readFileSync(secondRun, 'utf8')).not.toBe(''), 20_000);
  const secondId = Number(readFileSync(secondRun, 'utf8'));
  await vi.waitFor(() => expect(isRunning(secondId)).toBe(false), 20_000);
  rmSync(configDirPath, { recursive: true, force: true, maxRetries: 5 });
  await program.remove();
});
