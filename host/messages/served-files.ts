import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import type { FileHandler, ServedFile } from '../contract';
import { decoded } from '../folder-files';

interface Folder {
  readonly prefix: string;
  readonly handler: FileHandler;
  readonly readers: 'public' | 'pages';
}

/** The files on the pages' origin. */
export class ServedFiles {
  private folders: Folder[] = [];

  add(prefix: string, handler: FileHandler, readers: 'public' | 'pages') {
    this.folders.push({ prefix, handler, readers });
    this.folders.sort((one, other) => other.prefix.length - one.prefix.length);
  }

  /** Answers a GET request. It never changes anything, since a message's image can send one too. */
  async answer(request: IncomingMessage, response: ServerResponse, isFromPage: boolean) {
    const path = decoded(request.url!.replace(/[?#].*$/s, ''));
    const folder = this.folders.find(({ prefix }) => path?.startsWith(prefix));
    if (path === null || !folder) return refuse(response, 404);
    if (folder.readers === 'pages' && !isFromPage) return refuse(response, 403);
    const file = await folder.handler(path.slice(folder.prefix.length));
    if (!file) return refuse(response, 404);
    await sendFile(request, response, file);
  }
}

const REFUSALS = { 403: 'Forbidden', 404: 'Not Found' };

export function refuse(response: ServerResponse, status: keyof typeof REFUSALS) {
  response.writeHead(status, { 'Content-Type': 'text/plain' }).end(REFUSALS[status]);
}

/**
 * Asked for anew at every load, since an update replaces files; but unchanged scripts are then taken from
 * Chromium's store, ready compiled. Text would first appear without its font, and move when that arrives.
 */
function cachingOf({ contentType, body }: ServedFile): string {
  // To look it up in Chromium's store takes longer.
  if (typeof body === 'string') return 'no-store';
  return contentType.startsWith('font/') ? 'max-age=86400' : 'no-cache';
}

async function sendFile(request: IncomingMessage, response: ServerResponse, file: ServedFile) {
  if (file.contentType) response.setHeader('Content-Type', file.contentType);
  if (file.contentSecurityPolicy) {
    response.setHeader('Content-Security-Policy', file.contentSecurityPolicy);
  }
  if (file.links) response.setHeader('Link', file.links);
  response.setHeader('Cache-Control', cachingOf(file));
  if (typeof file.body === 'string' || file.body instanceof Uint8Array) {
    response.end(file.body);
    return;
  }
  const { size, mtimeMs } = await stat(file.body.file);
  const tag = `"${size.toString(36)}-${Math.round(mtimeMs).toString(36)}"`;
  response.setHeader('ETag', tag);
  if (request.headers['if-none-match'] === tag) {
    response.writeHead(304).end();
    return;
  }
  response.setHeader('Content-Length', size);
  await pipeline(createReadStream(file.body.file), response);
}
