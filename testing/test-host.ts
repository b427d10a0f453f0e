import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { once } from 'node:events';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import type { ChromiumPage } from '../host/chromium-page';
import type { DesktopHost, HostOptions, HostWindow, HostWindowOptions } from '../host/contract';
import type { DesktopWindow } from '../host/desktop-window';
import { pageFiles } from '../host/folder-files';
import { createDesktopHost } from '../host/host';

const root = fileURLToPath(new URL('..', import.meta.url));

export interface TestHost {
  readonly host: DesktopHost;
  readonly configDirPath: string;
  readonly resourcePath: string;
  /** Resolves with the status when the program would end. */
  readonly ended: Promise<number>;
  readonly log: readonly string[];
  /** Opens a window and waits until its page is there. */
  open(options?: Partial<HostWindowOptions>): Promise<TestWindow>;
  /** Ends the host without asking any page, and deletes what it has stored. */
  stop(): Promise<void>;
}

export interface TestWindow {
  readonly window: HostWindow;
  /** For questions to its page. */
  readonly page: ChromiumPage;
}

/**
 * The desktop host inside the test's own process, with a fresh configuration directory. Its windows
 * show `testing/pages/index.html` on the display named.
 */
export async function startTestHost(
  display: string,
  options: Partial<HostOptions> = {},
): Promise<TestHost> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-test-'));
  const resourcePath = join(folder, 'resources');
  const configDirPath = join(folder, 'config');
  await mkdir(configDirPath, { mode: 0o700 });
  await buildHostFiles(resourcePath);
  process.env.DISPLAY = display;

  const log: string[] = [];
  let endProcess!: (status: number) => void;
  const ended = new Promise<number>(resolve => (endProcess = resolve));
  const host = createDesktopHost({
    configDirPath,
    resourcePath,
    isDeveloperBuild: true,
    singleInstance: true,
    contentSecurityPolicy: "script-src 'self'",
    bootFacts: () => ({}),
    log: (message, error) => log.push(`${message} ${(error as Error)?.stack ?? ''}`),
    endProcess,
    ...options,
  });
  host.serve('/', pageFiles(join(root, 'testing', 'pages')), 'public');
  await host.start();
  return {
    host,
    configDirPath,
    resourcePath,
    ended,
    log,
    async open(options) {
      const window = host.createWindow({
        width: 500,
        height: 300,
        windowKey: 'test',
        loadSettings: {},
        ...options,
      });
      await once(window, 'page-loaded');
      const page = (window as DesktopWindow).chromiumPage!;
      // Chromium ignores clicks on a page that it hasn't painted yet.
      await page.evaluate(
        'new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))',
      );
      return { window, page };
    },
    async stop() {
      host.exit();
      await ended;
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    },
  };
}

/** The host's own scripts and programs, as the program's build makes them. */
async function buildHostFiles(resourcePath: string) {
  const common = { bundle: true, logLevel: 'silent', keepNames: true } as const;
  const source = (path: string) => join(root, 'host', path);
  await Promise.all([
    build({
      ...common,
      entryPoints: {
        injected: source('page/injected.ts'),
        dialog: source('dialogs/page/dialog-page.ts'),
      },
      outdir: join(resourcePath, 'host'),
      format: 'iife',
    }),
    build({
      ...common,
      entryPoints: [source('database/reader.ts')],
      outfile: join(resourcePath, 'host', 'database-reader.js'),
      platform: 'node',
      format: 'esm',
      packages: 'external',
    }),
  ]);
  await writeFile(join(resourcePath, 'package.json'), '{ "type": "module" }');
  await symlink(join(root, 'node_modules'), join(resourcePath, 'node_modules'));
  await symlink(join(root, 'app', 'dictionaries'), join(resourcePath, 'dictionaries'));
}
