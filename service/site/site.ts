import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { fileURLToPath } from 'node:url';
import { Refusal, notFound } from '../http/refusal';
import { localized } from '../language/localized';
import { html } from '../portal/markup';
import { answerPage } from '../portal/page';
import type { ServiceSettings } from '../settings';
import { packedFile, type SiteFile } from './packed-file';

/** The client for browsers, as the build leaves it beside this program. */
const FOLDER = fileURLToPath(new URL('../site', import.meta.url));

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webmanifest': 'application/manifest+json',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Answers with a file of the site; a folder's address gives its index page. */
export async function serveSite(
  { site }: ServiceSettings,
  pathname: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    throw new Refusal(405, 'That cannot be done here.');
  }
  const file = await fileAt(pathname);
  if (!file) {
    if (pathname !== '/' && !pathname.startsWith('/auth/')) throw notFound();
    return answerPage(response, {
      title: 'Quenby',
      content: html`<p>
          ${localized(
            'The client for browsers has not been built yet. Until then your mail is in the desktop program.',
          )}
        </p>
        <nav>
          <a href="/portal/mail">${localized('Mailboxes')}</a>
          <a href="/portal/security">${localized('Security')}</a>
        </nav>`,
    });
  }
  const type = TYPES[extname(file.path)] ?? 'application/octet-stream';
  const isVersioned = new URL(request.url!, site).searchParams.has('v');
  // Under an address with its version a file never changes.
  response.setHeaders(
    new Map([
      ['Cache-Control', isVersioned ? 'public, max-age=31536000, immutable' : cachingOf(type)],
      ['ETag', file.version],
      ['Vary', 'Accept-Encoding'],
    ]),
  );
  if (request.headers['if-none-match'] === file.version) return void response.writeHead(304).end();
  const packed = await packedFile(file, request);
  response.writeHead(200, {
    'Content-Type': type,
    'Content-Length': packed?.content.length ?? file.size,
    'X-Content-Type-Options': 'nosniff',
    ...(packed && { 'Content-Encoding': packed.encoding }),
    ...(type.startsWith('text/html') && { 'Content-Security-Policy': await policyOf(file.path) }),
  });
  if (request.method === 'HEAD') return void response.end();
  if (packed) return void response.end(packed.content);
  await pipeline(createReadStream(file.path), response);
}

/**
 * Browsers show the pictures that they have, and ask for newer ones behind that. If they asked first, the
 * buttons of an open page would lose their icons with the connection.
 */
function cachingOf(type: string): string {
  return /^(font|image)\//.test(type)
    ? 'max-age=3600, stale-while-revalidate=31536000'
    : 'no-cache';
}

async function fileAt(pathname: string): Promise<SiteFile | undefined> {
  const name = decoded(pathname);
  const isSafe = !name.includes('\0') && !name.split('/').some(part => part.startsWith('.'));
  if (!isSafe) return undefined;
  for (const path of [join(FOLDER, name), join(FOLDER, name, 'index.html')]) {
    const found = await stat(path).catch(() => undefined);
    if (!found?.isFile()) continue;
    const { size, mtimeMs } = found;
    return { path, size, version: `"${size.toString(36)}-${Math.round(mtimeMs).toString(36)}"` };
  }
  return undefined;
}

function decoded(pathname: string): string {
  try {
    return decodeURIComponent(pathname);
  } catch {
    throw notFound();
  }
}

/**
 * The page's own policy, which it cannot extend to those who would frame it. The site frames pages of
 * its own.
 */
async function policyOf(path: string): Promise<string> {
  const page = await readFile(path, 'utf8');
  const [, own] = /http-equiv="Content-Security-Policy"\s+content="([^"]*)"/i.exec(page) ?? [];
  return [own, "frame-ancestors 'self'"].filter(Boolean).join('; ');
}
