import { createReadStream } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { writeWholeFile } from '../../engine/whole-file';
import { readBody } from '../http/body';
import type { Answer, Exchange, PersonExchange } from '../http/exchange';
import { notFound, Refusal } from '../http/refusal';
import { newToken } from '../secrets';
import type { Service } from '../service';

const LARGEST = 1_000_000;

/** By their first bytes, whatever they are called. */
const KINDS = [
  { extension: 'png', type: 'image/png', begin: Buffer.from('89504e470d0a1a0a', 'hex') },
  { extension: 'jpg', type: 'image/jpeg', begin: Buffer.from('ffd8ff', 'hex') },
] as const;

const folderOf = ({ folder }: Service) => join(folder.path, 'pictures');

/** POST /api/save-public-asset: a picture for signatures. Sent mail points at it, so it stays for good. */
export async function savePicture({ service, request }: PersonExchange): Promise<Answer> {
  const body = new Uint8Array(await readBody(request, LARGEST + 10_000));
  const type = request.headers['content-type'] ?? '';
  const form = await new Response(body, { headers: { 'Content-Type': type } })
    .formData()
    .catch(() => undefined);
  const file = form?.get('file');
  if (!(file instanceof Blob)) throw new Refusal(400, 'There is no file in this request.');
  const content = Buffer.from(await file.arrayBuffer());
  const kind = KINDS.find(({ begin }) => content.subarray(0, begin.length).equals(begin));
  if (!kind) throw new Refusal(415, 'Only PNG and JPEG pictures can be shown to everybody.');
  if (content.length > LARGEST) throw new Refusal(413, 'The picture is larger than 1 MB.');

  const name = `${newToken(16)}.${kind.extension}`;
  await mkdir(folderOf(service), { recursive: true });
  await writeWholeFile(join(folderOf(service), name), content);
  return { link: `${service.settings.site}/api/pictures/${name}` };
}

/** GET /api/pictures/:name: for whoever reads the mail. */
export async function sendPicture({ service, parts, response }: Exchange): Promise<void> {
  const name = parts['name']!;
  const kind = KINDS.find(({ extension }) => name.endsWith(`.${extension}`));
  if (!kind || !/^[\w-]{22}\.\w+$/.test(name)) throw notFound();
  const path = join(folderOf(service), name);
  const file = await stat(path).catch(() => undefined);
  if (!file) throw notFound();
  response.writeHead(200, {
    'Content-Type': kind.type,
    'Content-Length': file.size,
    'Cache-Control': 'public, max-age=31536000, immutable',
    'X-Content-Type-Options': 'nosniff',
    'Content-Security-Policy': "default-src 'none'; sandbox",
  });
  await pipeline(createReadStream(path), response);
}
