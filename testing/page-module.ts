import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { chromium, type Page } from 'playwright-core';
import { installedBrowser } from './installed-browser';

const root = fileURLToPath(new URL('..', import.meta.url));

const ADDRESS = 'http://localhost/';

export interface PageModule {
  /** A page in which the module's exports are the global `tested`. */
  readonly page: Page;
  close(): Promise<void>;
}

/**
 * Runs one of our page modules in a real Chromium, without the rest of the client: for what only an
 * engine can tell, such as layout, computed styles and drawing.
 *
 * @param modulePath the module's path from the project's root
 */
export async function openPageModule(
  modulePath: string,
  options: {
    readonly pixelRatio?: number;
    readonly html?: string;
    /** Of another browser, for libraries that ask where they run. */
    readonly userAgent?: string;
    /** The display on which its window shall be seen, for real keys and a real clipboard. */
    readonly display?: string;
  } = {},
): Promise<PageModule> {
  const browser = await chromium.launch({
    ...installedBrowser,
    ...(options.display && {
      headless: false,
      env: { ...(process.env as Record<string, string>), DISPLAY: options.display },
    }),
  });
  const page = await browser.newPage({
    deviceScaleFactor: options.pixelRatio ?? 1,
    ...(options.userAgent && { userAgent: options.userAgent }),
  });
  // Modules that ask where the browser client came from need an address.
  await page.route(ADDRESS, route =>
    route.fulfill({
      contentType: 'text/html',
      body: options.html ?? '<!doctype html><body></body>',
    }),
  );
  await page.goto(ADDRESS);
  await page.addScriptTag({ content: await bundlePageModule(modulePath) });
  return { page, close: () => browser.close() };
}

/** A script that makes the module's exports the global `tested`. */
export async function bundlePageModule(modulePath: string): Promise<string> {
  const bundle = await build({
    absWorkingDir: root,
    entryPoints: [modulePath],
    bundle: true,
    format: 'iife',
    globalName: 'tested',
    define: { 'process.env.NODE_ENV': '"production"' },
    write: false,
    logLevel: 'silent',
  });
  return bundle.outputFiles[0]!.text;
}
