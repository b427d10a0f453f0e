/*
 * Bundles the real database worker and a module under test, serves both from a local HTTP server
 * and opens them in a Chromium with a profile on disk. All pages come from one browser context and
 * one origin, so they share their storage as tabs of one site do. Worker and profile lie in one
 * temporary folder, which is removed at the end.
 */
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { chromium, type BrowserContext, type Page } from 'playwright-core';
import { installedBrowser } from './installed-browser';
import { bundlePageModule } from './page-module';

const root = fileURLToPath(new URL('..', import.meta.url));
/**
 * Lets WebAssembly be compiled without allowing eval, and everything else only from the server
 * itself.
 */
const POLICY = "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'";
const TYPES: Readonly<Record<string, string>> = {
  '.js': 'text/javascript',
  '.wasm': 'application/wasm',
};

/**
 * A browser with a disk of its own, in which pages can keep the replica with the real worker, at
 * `db-worker.js`. Each page has the module's exports as the global `tested`.
 */
export class ReplicaBrowser {
  private constructor(
    private readonly folder: string,
    private readonly server: Server,
    private readonly context: BrowserContext,
  ) {}

  /** @param modulePath from the project's root */
  static async open(modulePath: string): Promise<ReplicaBrowser> {
    const folder = await mkdtemp(join(tmpdir(), 'quenby-replica-'));
    await build({
      absWorkingDir: root,
      entryPoints: ['app/web/db-worker.ts'],
      outdir: folder,
      bundle: true,
      format: 'esm',
      logLevel: 'silent',
    });
    const module = await bundlePageModule(modulePath);
    const server = createServer(async ({ url = '/' }, response) => {
      // A request carries only a path, and URL needs a base to parse it. The host is not used.
      const { pathname } = new URL(url, 'http://site');
      const body = await fileOf(folder, pathname, module);
      if (body === null) return void response.writeHead(404).end();
      const type = TYPES[extname(pathname)] ?? 'text/html';
      response.writeHead(200, { 'Content-Type': type, 'Content-Security-Policy': POLICY });
      response.end(body);
    }).listen(0, '127.0.0.1');
    // The port that openPage reads is not known before this.
    await once(server, 'listening');
    const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
      ...installedBrowser,
    });
    return new ReplicaBrowser(folder, server, context);
  }

  async openPage(): Promise<Page> {
    const page = await this.context.newPage();
    const { port } = this.server.address() as AddressInfo;
    await page.goto(`http://127.0.0.1:${port}/`);
    return page;
  }

  async close(): Promise<void> {
    // The browser goes first, because it writes to its profile inside the folder that is deleted
    // last.
    await this.context.close();
    this.server.close();
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function fileOf(folder: string, pathname: string, module: string) {
  if (pathname === '/') return '<!doctype html><script src="tested.js"></script>';
  if (pathname === '/tested.js') return module;
  // The worker's build does not put the WebAssembly file into the folder, so it is read from the
  // installed package.
  const compiled = 'node_modules/@sqlite.org/sqlite-wasm/sqlite-wasm/jswasm/sqlite3.wasm';
  const path = pathname === '/sqlite3.wasm' ? join(root, compiled) : join(folder, pathname);
  // A file that cannot be read becomes null, which the server answers with 404.
  return readFile(path).catch(() => null);
}
