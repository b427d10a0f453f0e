import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { text } from 'node:stream/consumers';
import { authorization, type ServiceBed, type ServicePerson } from './service-bed';

const root = fileURLToPath(new URL('..', import.meta.url));
/** Where the scripts for single pages put these. */
export const webFolder = join(root, 'app', 'web');

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.wasm': 'application/wasm',
};

/** What the pages call the mailbox that nobody signs in to. */
export const RELAYED_ACCOUNT = 'acct-websync';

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
 * The pages that prove the browser client, on one site with the hosted service. One mailbox of the service
 * is open to them without a sign-in, under a name of its own.
 */
export class SpikeSite {
  address!: string;
  /** Lets the connection break off after the first part of a snapshot. */
  cutsSnapshots = false;
  /** The query of each request for a snapshot: from where it shall go on. */
  readonly snapshotQueries: string[] = [];
  private folder!: string;
  private server!: Server;

  private constructor(
    private readonly service: string,
    private readonly person: ServicePerson,
    private readonly mailboxId: string,
  ) {}

  static async open(bed: ServiceBed, person: ServicePerson): Promise<SpikeSite> {
    const site = new SpikeSite(bed.site, person, await bed.mailboxOf(person));
    site.folder = await mkdtemp(join(tmpdir(), 'quenby-spikes-'));
    await runScript('site/spike-pages.mjs', [site.folder]);
    site.server = createServer((request, response) => {
      // A page that goes away ends its requests in the middle.
      site.answer(request, response).catch(() => response.destroy());
    }).listen(0, '127.0.0.1');
    await once(site.server, 'listening');
    const { port } = site.server.address() as AddressInfo;
    site.address = `http://127.0.0.1:${port}`;
    return site;
  }

  async close(): Promise<void> {
    this.server.closeAllConnections();
    this.server.close();
    await rm(this.folder, { recursive: true, force: true });
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, search } = new URL(request.url!, this.service);
    const gone = new AbortController();
    response.on('close', () => gone.abort());
    const { signal } = gone;
    if (pathname === '/token.json') {
      const { token } = this.person;
      const access = { token, accountId: this.mailboxId, apiBase: this.address };
      return void response.end(JSON.stringify(access));
    }
    if (pathname === '/realmail.ndjson') return send(response, this.mail('snapshot', signal));
    const [, path] = pathname.split(`/mail/${RELAYED_ACCOUNT}/`);
    if (path === 'streaming') return send(response, this.wholeStream(signal));
    if (path === 'snapshot') this.snapshotQueries.push(search);
    if (path === 'snapshot' && this.cutsSnapshots) return this.sendFirstPart(response, signal);
    if (path) return send(response, this.mail(path + search, signal));

    const place = pathname.startsWith('/dist-db/') ? webFolder : this.folder;
    const file = await readFile(join(place, pathname)).catch(() => null);
    if (!file) return this.passOn(request, response, signal);
    response.writeHead(200, { 'Content-Type': TYPES[extname(pathname)] ?? 'text/plain' });
    response.end(file);
  }

  /** Lines about the mailbox, with the id that the pages know. */
  private async *mail(path: string, signal: AbortSignal): AsyncGenerator<string> {
    const address = `${this.service}/mail/${this.mailboxId}/${path}`;
    const { body } = await fetch(address, { headers: authorization(this.person), signal });
    const decoder = new TextDecoder();
    let rest = '';
    for await (const piece of body!) {
      const lines = (rest + decoder.decode(piece, { stream: true })).split('\n');
      rest = lines.pop()!;
      for (const line of lines) yield line.replaceAll(this.mailboxId, RELAYED_ACCOUNT);
    }
    if (rest) yield rest;
  }

  /** The service's own begins at a snapshot, for which these pages do not ask. */
  private async *wholeStream(signal: AbortSignal): AsyncGenerator<string> {
    let cursor = '';
    for await (const line of this.mail('snapshot', signal)) {
      if (line.includes('"snapshot-end"')) cursor = JSON.parse(line).cursor;
      yield line;
    }
    yield* this.mail(`streaming?cursor=${cursor}`, signal);
  }

  private async sendFirstPart(response: ServerResponse, signal: AbortSignal): Promise<void> {
    for await (const line of this.mail('snapshot', signal)) {
      response.write(`${line}\n`);
      if (line.includes('"snapshot-progress"')) break;
    }
    // What has not been read by then is lost with the connection.
    await setTimeout(500);
    response.destroy();
  }

  private async passOn(request: IncomingMessage, response: ServerResponse, signal: AbortSignal) {
    const { method = 'GET', headers, url } = request;
    const found = await fetch(this.service + url, {
      method,
      headers: { Authorization: headers.authorization ?? '' },
      ...(method !== 'GET' && { body: await text(request) }),
      signal,
    });
    response.writeHead(found.status, { 'Content-Type': found.headers.get('Content-Type') ?? '' });
    for await (const piece of found.body ?? []) response.write(piece);
    response.end();
  }
}

async function send(response: ServerResponse, lines: AsyncIterable<string>): Promise<void> {
  for await (const line of lines) response.write(`${line}\n`);
  response.end();
}
