import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

const root = fileURLToPath(new URL('..', import.meta.url));

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.wasm': 'application/wasm',
};

/** Where the scripts for single pages put these. */
export const webFolder = join(root, 'app', 'web');

/** Runs one of the scripts that build pages. Gives what it has printed. */
export async function runScript(
  path: string,
  args: readonly string[] = [],
  env: Readonly<Record<string, string>> = {},
): Promise<string> {
  const command = [join(root, 'scripts', path), ...args];
  const options = { cwd: root, env: { ...process.env, ...env }, maxBuffer: 2 ** 24 };
  return (await promisify(execFile)(process.execPath, command, options)).stdout;
}

/**
 * The pages that prove the browser client, on one site with the hosted service: whatever is not theirs is
 * asked of the service.
 */
export class SpikeSite {
  private constructor(
    readonly address: string,
    private readonly folder: string,
    private readonly server: Server,
  ) {}

  static async open(service: string): Promise<SpikeSite> {
    const folder = await mkdtemp(join(tmpdir(), 'quenby-spikes-'));
    await runScript('site/spike-pages.mjs', [folder]);
    const server = createServer((request, response) => {
      answer(folder, service, request, response).catch(() => response.destroy());
    }).listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    return new SpikeSite(`http://127.0.0.1:${port}`, folder, server);
  }

  async close(): Promise<void> {
    this.server.closeAllConnections();
    this.server.close();
    await rm(this.folder, { recursive: true, force: true });
  }
}

async function answer(
  folder: string,
  service: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { pathname } = new URL(request.url!, service);
  const place = pathname.startsWith('/dist-db/') ? webFolder : folder;
  const file = await readFile(join(place, pathname)).catch(() => null);
  if (file) {
    response.writeHead(200, { 'Content-Type': TYPES[extname(pathname)] ?? 'text/plain' });
    return void response.end(file);
  }
  const { method = 'GET', headers } = request;
  const gone = new AbortController();
  response.on('close', () => gone.abort());
  const found = await fetch(service + request.url, {
    method,
    headers: { Authorization: headers.authorization ?? '' },
    ...(method !== 'GET' && { body: await text(request) }),
    signal: gone.signal,
  });
  response.writeHead(found.status, { 'Content-Type': found.headers.get('Content-Type') ?? '' });
  if (found.body) Readable.fromWeb(found.body as never).pipe(response);
  else response.end();
}
