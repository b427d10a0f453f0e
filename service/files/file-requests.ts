import { createReadStream } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { dirname, extname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { MessageJSON } from '../../engine/model-json';
import { longestDownload } from '../../app/src/utils/longest-download';
import { writeWholeFile } from '../../engine/whole-file';
import { readBody } from '../http/body';
import type { Answer, Exchange, MailboxExchange } from '../http/exchange';
import { notFound, Refusal } from '../http/refusal';
import type { MailboxEngine } from '../mail/mailbox-engine';
import { findStoredFile, storedFilePath } from './stored-file';

const LARGEST_FILE = 25_000_000;
const INTERVAL = 100;
/** In milliseconds. The engine loses a message that is moved meanwhile. */
const BEFORE_ASKING_AGAIN = 30_000;
const MESSAGES_AT_ONCE = 2000;

const PDF = 'application/pdf';

/** What a tab may show. Anything else is for saving: its sender has chosen what it claims to be. */
const SHOWN_TYPES: Readonly<Record<string, string>> = {
  '.bmp': 'image/bmp',
  '.gif': 'image/gif',
  '.ics': 'text/calendar; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.log': 'text/plain; charset=utf-8',
  '.pdf': PDF,
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webp': 'image/webp',
};

/** The site keeps the person's token in the browser. No file may run there, nor read what it keeps. */
const SAFE_HEADERS = { 'X-Content-Type-Options': 'nosniff', 'Referrer-Policy': 'no-referrer' };
const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";

/** PUT /mail/:mailbox/files/:file/:name: a file that somebody has attached to a draft. */
export async function storeFile({
  service,
  mailbox,
  parts,
  request,
}: MailboxExchange): Promise<Answer> {
  const id = parts['file']!;
  // Those of received mail stay as they came.
  if (!id.startsWith('local-')) throw new Refusal(403, 'This file cannot be replaced.');
  const folder = service.folder.mailFolder(mailbox.id);
  const path = storedFilePath(folder, id, parts['name']!);
  const content = await readBody(request, LARGEST_FILE);
  await mkdir(dirname(path), { recursive: true });
  await writeWholeFile(path, content);
  return {};
}

/** GET /mail/:mailbox/files/:file/:name: pages cannot add a header for pictures, so a token stands in it. */
export async function sendFile({
  service,
  parts,
  query,
  request,
  response,
}: Exchange): Promise<void> {
  const personId = service.fileTokens.personWith(query.get('ft') ?? '');
  if (personId === undefined) throw new Refusal(403, 'This address of the file has expired.');
  const mailbox = service.mailboxes.ofPerson(personId, parts['mailbox']!);
  if (!mailbox) throw notFound();

  const engine = service.engines.of(mailbox.id);
  const path = await fileOf(engine, parts['file']!, parts['name']!);
  if (path === undefined) throw notFound();

  const type = SHOWN_TYPES[extname(path).toLowerCase()];
  // A drawing of 2 kB can take all memory of the computer. In a tab of its own it takes no mail along.
  if (type === 'image/svg+xml' && request.headers['sec-fetch-dest'] === 'image') throw notFound();
  response.writeHead(200, {
    ...SAFE_HEADERS,
    // Safari 17 shows nothing of a PDF in a sandbox. What browsers draw of one is no page of the site anyway.
    'Content-Security-Policy': type === PDF ? POLICY : `${POLICY}; sandbox`,
    // Whoever sits at this browser next could otherwise open a closed tab again, or go back to the file. That
    // also holds for what a message shows: the browser would take the tab's content from there.
    'Cache-Control': 'no-store',
    'Content-Type': type ?? 'application/octet-stream',
    'Content-Length': (await stat(path)).size,
    ...(!type && { 'Content-Disposition': 'attachment' }),
  });
  await pipeline(createReadStream(path), response);
}

/** The path of a file among those of the mailbox. */
export async function fileOf(
  engine: MailboxEngine,
  id: string,
  name: string,
): Promise<string | undefined> {
  const path = storedFilePath(engine.folder, id, name);
  return (await findStoredFile(path)) ?? fetchFile(engine, id, path);
}

/** Has the engine bring the file from the mail server. */
async function fetchFile(
  engine: MailboxEngine,
  fileId: string,
  path: string,
): Promise<string | undefined> {
  const message = await messageWithFile(engine, fileId);
  if (!message) return undefined;
  const longest = longestDownload(message.files);
  for (let waited = 0; waited < longest; waited += INTERVAL) {
    if (waited % BEFORE_ASKING_AGAIN === 0) {
      engine.accept({ type: 'need-bodies', ids: [message.id] });
    }
    await new Promise(resolve => setTimeout(resolve, INTERVAL));
    const found = await findStoredFile(path);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** Looks through the newest first, and lets others have their turn between. */
async function messageWithFile(
  { database }: MailboxEngine,
  fileId: string,
): Promise<MessageJSON | undefined> {
  for (let start = 0; ; start += MESSAGES_AT_ONCE) {
    const ids = database.rows<{ id: string; hasFile: number }>(
      `SELECT id, instr(data, ?) > 0 AS hasFile FROM Message
        ORDER BY accountId DESC, date DESC LIMIT ? OFFSET ?`,
      `"id":${JSON.stringify(fileId)}`,
      MESSAGES_AT_ONCE,
      start,
    );
    if (ids.length === 0) return undefined;
    for (const { id, hasFile } of ids) {
      const message = hasFile ? database.object<MessageJSON>('Message', id) : undefined;
      if (message?.files.some(file => file.id === fileId)) return message;
    }
    await new Promise(resolve => setImmediate(resolve));
  }
}
