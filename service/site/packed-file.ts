import { readFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { extname } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

export interface SiteFile {
  readonly path: string;
  readonly size: number;
  /** Changes with the file. */
  readonly version: string;
}

export interface PackedFile {
  readonly encoding: 'br' | 'gzip';
  readonly content: Buffer;
}

/** Pictures and fonts are packed already. */
const WORTH_PACKING = new Set(['.css', '.html', '.js', '.json', '.mjs', '.svg', '.txt', '.wasm']);
const SMALLEST = 1024;

const pack = {
  br: (content: Buffer) =>
    // The last two steps take ten times as long, for a twentieth less.
    promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  gzip: (content: Buffer) => promisify(gzip)(content, { level: 9 }),
};

/** By path and encoding: the client is one large file, which every browser wants. */
const known = new Map<string, { readonly version: string; readonly content: Promise<Buffer> }>();

/** The file as this browser takes it fastest; undefined for one that is best sent as it is. */
export async function packedFile(
  { path, size, version }: SiteFile,
  { headers }: IncomingMessage,
): Promise<PackedFile | undefined> {
  if (size < SMALLEST || !WORTH_PACKING.has(extname(path))) return undefined;
  const accepted = `${headers['accept-encoding'] ?? ''}`.split(/[\s,;]+/);
  const encoding = (['br', 'gzip'] as const).find(each => accepted.includes(each));
  if (!encoding) return undefined;
  const key = `${path} ${encoding}`;
  let packed = known.get(key);
  if (packed?.version !== version) {
    packed = { version, content: readFile(path).then(pack[encoding]) };
    packed.content.catch(() => known.delete(key));
    known.set(key, packed);
  }
  return { encoding, content: await packed.content };
}
