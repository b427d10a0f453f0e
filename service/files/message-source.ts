import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { MailboxExchange } from '../http/exchange';
import { notFound } from '../http/refusal';
import { ownTaskId } from '../mail/own-tasks';

/** GET /mail/:mailbox/rfc2822: a message as its server has it. */
export async function sendMessageSource({
  service,
  mailbox,
  query,
  response,
}: MailboxExchange): Promise<void> {
  const messageId = query.get('id') ?? '';
  const engine = service.engines.of(mailbox.id);
  if (!engine.database.object('Message', messageId)) throw notFound();
  const folder = await mkdtemp(join(tmpdir(), 'quenby-source-'));
  try {
    const filepath = join(folder, 'message.eml');
    await engine.perform({
      id: ownTaskId(randomUUID()),
      aid: mailbox.id,
      status: 'local',
      messageId,
      filepath,
      __cls: 'GetMessageRFC2822Task',
    });
    const file = await stat(filepath).catch(() => undefined);
    if (!file) throw notFound();
    response.writeHead(200, {
      'Content-Type': 'message/rfc822',
      'Content-Length': file.size,
      'Content-Disposition': 'attachment',
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
    });
    await pipeline(createReadStream(filepath), response);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
