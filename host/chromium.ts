import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import type { ScreenArea } from '../app/src/platform/host-page';
import { ChromiumPage } from './chromium-page';
import { LONGEST_END_SECONDS, PORT_FILE, prepareProfile } from './chromium-profile';
import { DebuggingPipe } from './debugging-pipe';
import { installedChromium } from './installed-chromium.mjs';
import { localeOfPaths } from './locale-of-paths';
import { FIRST_PAGE_PATH, PAGE_HOST_NAME, PAGE_ORIGIN } from './page-origin';
import { RootPage } from './root-page';
import type { NativeWindow, WindowSystem } from './window-system';

export interface ChromiumOptions {
  readonly profilePath: string;
  /** The loopback port behind the pages' origin. */
  readonly pagePort: number;
  readonly display?: string;
  readonly language?: string;
  /** The folder of the dictionaries that come with the program. */
  readonly dictionaries?: string;
  /** Lets a browser-test tool attach beside us; 0 takes any free port. */
  readonly debuggingPort?: number;
  /** Where its windows appear. */
  readonly desktop: Pick<WindowSystem, 'catchNextWindow'>;
}

interface WindowSize {
  readonly width: number;
  readonly height: number;
}

/** A page, and its window on the desktop, which nobody sees yet. */
export interface OpenedPage {
  readonly page: ChromiumPage;
  readonly native: NativeWindow;
}

const ROOT_ADDRESS = `${PAGE_ORIGIN}/root`;

/** Chromium's own name for the window class; also what the desktop shows as the program's name. */
const WINDOW_CLASS = 'Quenby';

/** All in one flag: of several only the last one would count. */
const DISABLED_FEATURES = [
  // Hidden windows go on working.
  'CalculateNativeWinOcclusion',
  'OptimizationHints',
  'OptimizationGuideModelDownloading',
  'OptimizationGuideOnDeviceModel',
  'OptimizationHintsFetching',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  // Chromium would start a page process for later ahead of the one that the first window waits for.
  'SpareRendererForSitePerProcess',
];

/**
 * A network process of its own would take longer to start than all that windows ask of it. It has the same
 * rights as Chromium's main process.
 */
const NETWORK_IN_MAIN_PROCESS = 'NetworkServiceInProcess2';

/** What Chromium would ask its maker for the time, for updates, for accounts, and about what somebody types. */
const HOSTS_OF_ITS_MAKER = [
  'accounts.google.com',
  'clients2.google.com',
  'update.googleapis.com',
  'www.googleapis.com',
];

/** Names are looked up by a proxy where there is one, and the rules for them don't count then. */
const NOBODY = 'http://127.0.0.1:9';

const FLAGS = [
  '--remote-debugging-pipe',
  // On our own origin: its process then suits the first window.
  `--app=${PAGE_ORIGIN}${FIRST_PAGE_PATH}`,
  `--class=${WINDOW_CLASS}`,
  '--ozone-platform=x11',
  // Nothing of ours lies in Chromium's own store, and the keyring asks no questions for it.
  '--password-store=basic',
  '--disable-extensions',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-component-update',
  `--component-updater=url-source=${NOBODY}/`,
  `--gaia-url=${NOBODY}`,
  '--disable-default-apps',
  '--disable-component-extensions-with-background-pages',
  '--disable-client-side-phishing-detection',
  '--disable-domain-reliability',
  // Its bars about flags, keys and old systems would lie above the mail, and its offer to open old pages.
  '--test-type',
  '--hide-crash-restore-bubble',
  '--no-first-run',
  '--no-default-browser-check',
  '--autoplay-policy=no-user-gesture-required',
  // Hidden windows go on working.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  `--disable-features=${DISABLED_FEATURES.join()}`,
  `--enable-features=${NETWORK_IN_MAIN_PROCESS}`,
];

/** Even a busy machine opens a window in less. */
const LONGEST_WAIT_SECONDS = 60;

/** It talks a lot; only what it said before an unexpected end tells us anything. */
const MOST_LAST_WORDS = 2000;

/** What the person is told in their language. */
const CHROMIUM_TEXTS = {
  missing:
    'Quenby needs Chromium or Google Chrome to show its windows, and not as a snap. Install one, and start Quenby again.',
  // Systems let only the browsers that they know make a sandbox.
  noSandbox:
    'Your system does not let this Chromium protect you from harmful pages. Remove it, install Google Chrome, and start Quenby again.',
};

/** The person's Chromium, or the one that `QUENBY_CHROMIUM` names. */
export function findChromium(): string {
  const path = installedChromium();
  if (!path) throw new Error(CHROMIUM_TEXTS.missing);
  return path;
}

/**
 * One running Chromium with a profile of its own. The page that it opens by itself becomes our first
 * window, since another one would come later. The root page opens all others.
 */
export class Chromium {
  private readonly pages = new Map<string, ChromiumPage>();
  /** Until somebody wants a window. */
  private firstPage: OpenedPage | null = null;
  /** From then on. */
  private rootPage: RootPage | null = null;
  /** Who waits for the next page. */
  private awaited: ((page: ChromiumPage) => void) | null = null;
  /** Where a browser-test tool can attach, when one was allowed to. */
  debuggingPort: number | undefined;
  /** Resolves when it has ended, wanted or not. Also for who asks only afterwards. */
  readonly ended: Promise<void>;
  private readonly end: Promise<never>;
  private lastWords = '';

  private constructor(
    private readonly process: ChildProcess,
    private readonly pipe: DebuggingPipe,
    private readonly options: ChromiumOptions,
  ) {
    pipe.on('event', (method, params, sessionId) => this.receive(method, params, sessionId));
    this.end = once(process, 'exit').then(async ([status, signal]) => {
      for (const page of this.pages.values()) page.emit('gone');
      this.pages.clear();
      // Its last words come by another way, and can be a moment later.
      await pause(10);
      const reason = `Chromium ended with ${signal ?? status}: ${this.lastWords.trim()}`;
      // Its own advice is to do without one.
      if (reason.includes('No usable sandbox')) {
        throw new Error(CHROMIUM_TEXTS.noSandbox, { cause: reason });
      }
      throw new Error(reason);
    });
    this.ended = this.end.catch(() => {});
    process.stderr!.on('data', text => {
      this.lastWords = (this.lastWords + text).slice(-MOST_LAST_WORDS);
    });
  }

  /** The result, or a failure when it won't come any more: Chromium has ended, or is stuck. */
  async whileRunning<Result>(result: Promise<Result>): Promise<Result> {
    let timer: NodeJS.Timeout;
    const limit = new Promise<never>((_resolve, reject) => {
      timer = afterSeconds(LONGEST_WAIT_SECONDS, () =>
        reject(new Error('Chromium does not answer')),
      );
    });
    // The pipe breaks a moment before the process has ended, and only that tells why.
    const explained = result.catch(error =>
      this.pipe.isClosed ? this.end : Promise.reject(error),
    );
    const over = new AbortController();
    return Promise.race([explained, this.endUntil(over.signal), limit]).finally(() => {
      clearInterval(timer);
      over.abort();
    });
  }

  /** A promise that lasts as long as Chromium would hold every window that was ever raced with it. */
  private async endUntil(signal: AbortSignal): Promise<never> {
    if (!this.hasEnded) await once(this.process, 'exit', { signal });
    return this.end;
  }

  /** Starts the process. Its windows appear only after `attach`. */
  static async start(options: ChromiumOptions): Promise<Chromium> {
    await prepareProfile(options.profilePath, options.dictionaries);
    const child = spawn(findChromium(), flagsFor(options), {
      // Ctrl+C in a terminal reaches a whole group of processes. It is meant for us: the pages are
      // asked before Chromium ends.
      detached: true,
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: {
        ...process.env,
        ...(options.display && { DISPLAY: options.display }),
        ...(options.language && { LANGUAGE: options.language }),
        ...localeOfPaths(),
      },
    });
    const failed = once(child, 'error').then(([error]) => {
      throw new Error('Chromium could not be started', { cause: error });
    });
    await Promise.race([once(child, 'spawn'), failed]);
    return new Chromium(
      child,
      new DebuggingPipe(child.stdio[3] as Writable, child.stdio[4] as Readable),
      options,
    );
  }

  get hasEnded(): boolean {
    return this.process.exitCode !== null || this.process.signalCode !== null;
  }

  get pid(): number {
    return this.process.pid!;
  }

  /** Resolves when windows can be opened. */
  async attach(): Promise<void> {
    const firstPage = this.nextPage(() =>
      Promise.all([
        this.pipe.send('Target.setDiscoverTargets', { discover: true }),
        this.pipe.send('Target.setAutoAttach', {
          autoAttach: true,
          // Our script must be there before the page's own.
          waitForDebuggerOnStart: true,
          flatten: true,
        }),
        // A link could otherwise put a stranger's file among the person's downloads.
        this.pipe.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      ]),
    );
    this.allowClipboard();
    this.firstPage = await firstPage;
    const { debuggingPort, profilePath } = this.options;
    if (debuggingPort !== undefined) {
      // Chromium notes only a port of its own choice.
      this.debuggingPort = debuggingPort || (await nextDebuggingPort(profilePath));
    }
  }

  /** Without this a page that uses the clipboard would wait for an answer for ever. */
  private allowClipboard() {
    const permissions = ['clipboardReadWrite', 'clipboardSanitizedWrite'];
    // The first window need not wait for it: Chromium takes a while, and pages use it much later.
    this.pipe
      .send('Browser.grantPermissions', { origin: PAGE_ORIGIN, permissions })
      .catch(() => {});
  }

  /**
   * Opens a page in a window of its own. It waits with its first script until `resume`.
   * Only one at a time: the next page to appear is taken for the one asked for.
   */
  async openPage(address: string, size: WindowSize): Promise<OpenedPage> {
    const first = this.firstPage;
    if (first) {
      this.firstPage = null;
      const root = new RootPage(first.page, opener => this.openFrom(opener, ROOT_ADDRESS, size));
      first.page.becomeFirstWindow(address, () => root.get());
      this.rootPage = root;
      return first;
    }
    for (;;) {
      const root = await this.whileRunning(this.rootPage!.get());
      const opened = await this.openFrom(root, address, size);
      if (opened) return opened;
    }
  }

  /** Opens one of Chromium's own pages, which no page of ours may do. */
  async openOwnPage(address: string): Promise<ChromiumPage> {
    // Not at the same time: each would be taken for the other.
    await this.rootPage?.get();
    const request = { url: address, newWindow: true, background: true };
    const { page } = await this.nextPage(() => this.pipe.send('Target.createTarget', request));
    page.resume();
    return page;
  }

  /** Null when the opener dies meanwhile, which would leave us without an answer. */
  private async openFrom(
    opener: ChromiumPage,
    address: string,
    { width, height }: WindowSize,
  ): Promise<OpenedPage | null> {
    // Without `noopener` all windows would share one thread, and a busy one would block the others.
    const features = `popup,noopener,width=${width},height=${height}`;
    const call = `void window.open(${JSON.stringify(address)}, '', ${JSON.stringify(features)})`;
    const over = new AbortController();
    const crash = once(opener, 'crash', { signal: over.signal }).then(() => null);
    crash.catch(() => {}); // no longer of interest
    const opened = this.nextPage(() => opener.evaluate(call, { userGesture: true }));
    opened.catch(() => {}); // told to the caller, unless the crash was faster
    return Promise.race([opened, crash]).finally(() => over.abort());
  }

  send<Result = unknown>(method: string, params?: object): Promise<Result> {
    return this.pipe.send(method, params);
  }

  /** The screens as Chromium sees them, and the pixels of the first for each pixel of a page. */
  async screens(): Promise<{ screens: readonly ScreenArea[]; scale: number }> {
    // Any will do. The oldest one lies in no other.
    const [page] = this.pages.values();
    const { screenInfos } = await page!.send<{ screenInfos: ScreenInfo[] }>(
      'Emulation.getScreenInfos',
    );
    const screens = screenInfos.map(info => ({
      bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
      workArea: {
        x: info.availLeft,
        y: info.availTop,
        width: info.availWidth,
        height: info.availHeight,
      },
      isPrimary: info.isPrimary,
    }));
    return { screens, scale: screenInfos[0]?.devicePixelRatio ?? 1 };
  }

  /**
   * Ends it in an orderly way: killed hard, it would lose the last seconds of local storage, such as a new
   * mail rule or the place of the window.
   */
  async close(): Promise<void> {
    if (this.hasEnded) return;
    const ended = once(this.process, 'exit');
    this.pipe.send('Browser.close').catch(() => {});
    const killer = afterSeconds(LONGEST_END_SECONDS, () => this.process.kill('SIGKILL'));
    await ended;
    clearInterval(killer);
  }

  private async nextPage(ask: () => Promise<unknown>): Promise<OpenedPage> {
    // Its successor may be waiting for a window just then, and would never catch it.
    if (this.hasEnded) return this.end;
    const appeared = new Promise<ChromiumPage>(resolve => (this.awaited = resolve));
    const caught = this.options.desktop.catchNextWindow(this.pid);
    const [page, native] = await this.whileRunning(Promise.all([appeared, caught, ask()]));
    return { page, native };
  }

  private receive(method: string, params: any, sessionId: string | undefined) {
    if (method === 'Target.attachedToTarget') this.attached(params, sessionId);
    else if (method === 'Target.detachedFromTarget') this.detached(params.sessionId);
    else if (method === 'Target.targetCrashed')
      this.pageOfTarget(params.targetId)?.emit('crash', params.status);
    else if (sessionId) this.pages.get(sessionId)?.emit('event', method, params);
  }

  private attached({ targetInfo, sessionId }: Attachment, outerSessionId: string | undefined) {
    const page = new ChromiumPage(this.pipe, sessionId, targetInfo.targetId);
    const outerPage = this.pages.get(outerSessionId ?? '');
    if (outerPage) {
      this.pages.set(sessionId, page);
      outerPage.emit('inner-page', page);
      page.resume();
      return;
    }
    if (targetInfo.type !== 'page') {
      page.resume();
      return;
    }
    if (!this.awaited) {
      // A window that nobody asked for would show a stranger's page beside the mail.
      page.tell('Emulation.setScriptExecutionDisabled', { value: true });
      // It may share the thread of the page that opened it, which would wait along with it.
      page.resume();
      void page.close();
      return;
    }
    this.pages.set(sessionId, page);
    this.awaited(page);
    this.awaited = null;
  }

  private detached(sessionId: string) {
    const page = this.pages.get(sessionId);
    this.pages.delete(sessionId);
    page?.emit('gone');
  }

  private pageOfTarget(targetId: string) {
    return [...this.pages.values()].find(page => page.targetId === targetId);
  }
}

/** Counted one by one: while all programs stand still, or hardly move, Chromium cannot do anything either. */
function afterSeconds(count: number, act: () => void): NodeJS.Timeout {
  let seconds = 0;
  return setInterval(() => {
    if (++seconds === count) act();
  }, 1000);
}

interface ScreenInfo {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly availLeft: number;
  readonly availTop: number;
  readonly availWidth: number;
  readonly availHeight: number;
  readonly devicePixelRatio: number;
  readonly isPrimary: boolean;
}

interface Attachment {
  readonly targetInfo: TargetInfo;
  readonly sessionId: string;
}

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

function flagsFor(options: ChromiumOptions): string[] {
  const { debuggingPort, language } = options;
  return [
    ...FLAGS,
    `--user-data-dir=${options.profilePath}`,
    `--host-resolver-rules=${hostRules(options.pagePort)}`,
    ...(language ? [`--lang=${language}`] : []),
    ...(debuggingPort === undefined ? [] : [`--remote-debugging-port=${debuggingPort}`]),
    // Its sandbox does not work for the administrator, whom only test machines use.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

/** Of itself Quenby only talks to the person's servers and the hosted service. */
function hostRules(pagePort: number): string {
  return [
    `MAP ${PAGE_HOST_NAME} 127.0.0.1:${pagePort}`,
    ...HOSTS_OF_ITS_MAKER.map(host => `MAP ${host} ~NOTFOUND`),
  ].join();
}

/** The port that Chromium has chosen for browser-test tools. Fails before it has opened it. */
export async function openedDebuggingPort(profilePath: string): Promise<number> {
  const [port] = (await readFile(join(profilePath, PORT_FILE), 'utf8')).split('\n');
  if (!port) throw new Error('Chromium is just writing down its port');
  return Number(port);
}

/** Its first window may be there earlier. */
async function nextDebuggingPort(profilePath: string): Promise<number> {
  for (let tries = 0; tries < 200; tries++) {
    const port = await openedDebuggingPort(profilePath).catch(() => null);
    if (port) return port;
    await new Promise(done => setTimeout(done, 50));
  }
  throw new Error('Chromium has opened no port for browser-test tools');
}
