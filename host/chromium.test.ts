/*
 * Starts a real Chromium on a display of its own and checks how it behaves from outside. The first
 * test lets a whole host run idle and searches Chromium's network log for lookups of host names.
 * The others share a setup that opens one window on a page from a local server, and each ends
 * Chromium itself: by a kill, by `close`, or by `close` while it is frozen.
 */
import { once } from 'node:events';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../testing/display';
import { startTestHost } from '../testing/test-host';
import { Chromium, findChromium } from './chromium';
import type { ChromiumPage } from './chromium-page';
import { PAGE_ORIGIN } from './page-origin';
import type { WindowSystem } from './window-system';
import { openX11 } from './x11';

interface NetworkLog {
  readonly constants: { readonly logEventTypes: Readonly<Record<string, number>> };
  readonly events: readonly {
    readonly type: number;
    readonly params?: { readonly host?: string };
  }[];
}

/** The last of its questions once came after eight seconds. */
const TIME_TO_ASK_MS = 12_000;

it('looks up no server by itself', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-log-'));
  const [program, log] = ['chromium', 'log.json'].map(name => join(folder, name));
  // `exec` keeps the process id, so signals to the started program reach Chromium itself.
  await writeFile(program!, `#!/bin/sh\nexec '${findChromium()}' "$@" --log-net-log='${log}'\n`);
  await chmod(program!, 0o755);
  vi.stubEnv('QUENBY_CHROMIUM', program);

  const display = await startDisplay();
  const { open, stop } = await startTestHost(display.name);
  await open();
  await new Promise(resolve => setTimeout(resolve, TIME_TO_ASK_MS));
  await stop();
  await display.stop();
  vi.unstubAllEnvs();

  // Chromium may still be writing the end.
  const { constants, events } = await vi.waitFor(
    async (): Promise<NetworkLog> => JSON.parse(await readFile(log!, 'utf8')),
    10_000,
  );
  const lookup = constants.logEventTypes['HOST_RESOLVER_MANAGER_JOB'];
  // Without this an unknown name would match no event, and the empty list below would prove
  // nothing.
  expect(lookup).toBeTypeOf('number');
  expect(events.length).toBeGreaterThan(0);
  const hosts = events.filter(({ type }) => type === lookup).map(({ params }) => params?.host);
  expect(hosts).toEqual([]);
  await rm(folder, { recursive: true });
}, 60_000);

describe('with a window', () => {
  let display: TestDisplay;
  let profilePath: string;
  let pages: Server;
  let desktop: WindowSystem;
  let chromium: Chromium;
  let page: ChromiumPage;

  beforeEach(async () => {
    display = await startDisplay();
    profilePath = await mkdtemp(join(tmpdir(), 'quenby-profile-'));
    pages = createServer((_request, answer) => answer.end('<p>Mail</p>')).listen(0);
    await once(pages, 'listening');
    desktop = await openX11(display.name);
    const { port: pagePort } = pages.address() as AddressInfo;
    chromium = await Chromium.start({ profilePath, pagePort, display: display.name, desktop });
    await chromium.attach();
    ({ page } = await chromium.openPage(`${PAGE_ORIGIN}/mail`, { width: 500, height: 300 }));
    // The new page waits until now. Listening after `resume` is early enough, since Chromium's
    // events arrive in a later turn.
    page.resume();
    await once(page, 'loaded');
  }, 60_000);
  afterEach(async () => {
    desktop.close();
    pages.close();
    await display.stop();
    await rm(profilePath, { recursive: true, force: true, maxRetries: 3 });
  });

  it('leaves those of its successor alone when it has ended right after its start', async () => {
    process.kill(chromium.pid, 'SIGKILL');
    await chromium.ended;
    const catchWindow = vi.spyOn(desktop, 'catchNextWindow');
    // The first window stays until there is another, which it would open now.
    await page.close();
    // `close` swallows the errors of both its steps, so only the spy can show an attempt to open a
    // window.
    expect(catchWindow).not.toHaveBeenCalled();
  });

  it('lets windows go that have closed, though it runs for weeks', async () => {
    // Made inside a function so that the test holds only the weak reference. A race against
    // `ended` could keep each result for as long as Chromium lives.
    const opened = async () => new WeakRef(await chromium.whileRunning(Promise.resolve({})));
    const window = await opened();
    setFlagsFromString('--expose-gc');
    // The flag adds `gc` only to contexts made after it.
    const collectGarbage = runInNewContext('gc');
    await vi.waitUntil(() => {
      collectGarbage();
      return window.deref() === undefined;
    });
    await chromium.close();
  });

  it('gets the time that it needs on a busy machine to write down what pages have stored', async () => {
    // A stopped process can't answer, so `close` has to wait. Only timers are faked, so 10 seconds
    // pass at once while pipes go on working; a kill within them would show below as an end other
    // than 0.
    process.kill(chromium.pid, 'SIGSTOP');
    vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });
    const closed = chromium.close();
    await vi.advanceTimersByTimeAsync(10_000);
    vi.useRealTimers();
    process.kill(chromium.pid, 'SIGCONT');
    await closed;
    const never = new Promise(() => {});
    await expect(chromium.whileRunning(never)).rejects.toThrow('Chromium ended with 0');
  });
});
