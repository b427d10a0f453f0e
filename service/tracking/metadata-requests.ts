import { readJson, textOf } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { notFound, Refusal } from '../http/refusal';
import { readOn } from '../mail/stream-request';
import type { MarkedValue } from './marked-value';
import type { ToldMetadata } from './told-metadata';

const BETWEEN_SIGNS_OF_LIFE = 15_000;

/** POST /metadata/:account/:object/:plugin: an engine elsewhere is about to send a marked message. */
export async function takeMetadata(exchange: PersonExchange): Promise<Answer> {
  const { service, parts, request } = exchange;
  const { objectType, version, value, headerMessageId, recipients } = await readJson(request);
  const isValue = value === null || (typeof value === 'object' && !Array.isArray(value));
  if (!isValue || !Number.isInteger(version)) {
    throw new Refusal(400, 'There is no metadata in this request.');
  }
  service.tracking.tell({
    owner: ownerOf(exchange),
    accountId: parts['account']!,
    objectId: parts['object']!,
    pluginId: parts['plugin']!,
    objectType: textOf(objectType),
    version: version as number,
    value: value as MarkedValue | null,
    headerMessageId: textOf(headerMessageId) || null,
    recipients: Array.isArray(recipients) ? recipients.map(each => String(each).toLowerCase()) : [],
  });
  return {};
}

/** GET /deltas/:account/head */
export function tellLastChange(exchange: PersonExchange): Answer {
  ownerOf(exchange);
  return { cursor: `${exchange.service.told.lastChange}` };
}

/** GET /deltas/:account/streaming: what was told and counted since the cursor, and then all that follows. */
export async function streamMetadata(exchange: PersonExchange): Promise<void> {
  const { service, session, parts, query, response } = exchange;
  const owner = ownerOf(exchange);
  const accountId = parts['account']!;
  const given = Number(query.get('cursor') || 0);
  // Of a store that is gone: then everything is news.
  let position = given <= service.told.lastChange ? given : 0;
  let wake = () => undefined as void;
  const listener = () => wake();
  service.told.listeners.add(listener);
  const forgetEnd = service.sessions.onEnd(session.id, () => response.end());
  const signs = setInterval(() => {
    // The right to a mailbox can go while somebody listens.
    const isAllowed =
      service.sessions.has(session.id) &&
      (owner !== '' || service.mailboxes.ofPerson(session.personId, accountId));
    if (!isAllowed) response.end();
    else if (!response.writableNeedDrain) response.write('\n');
  }, BETWEEN_SIGNS_OF_LIFE);
  response.on('close', () => {
    clearInterval(signs);
    service.told.listeners.delete(listener);
    forgetEnd();
    wake();
  });
  response.writeHead(200, {
    'Content-Type': 'application/x-ndjson; charset=utf-8',
    'Cache-Control': 'no-store, no-transform',
  });
  response.write('\n');
  while (!response.writableEnded && !response.destroyed) {
    const changes = service.told.changedSince(owner, accountId, position);
    if (changes.length === 0) {
      await new Promise<void>(resolve => (wake = resolve));
      continue;
    }
    position = changes.at(-1)!.changeNumber;
    if (!response.write(changes.map(lineOf).join(''))) await readOn(response);
  }
}

/** Clients take a cursor for one only when it is text. */
function lineOf(told: ToldMetadata): string {
  const attributes = {
    aid: told.accountId,
    object_id: told.objectId,
    plugin_id: told.pluginId,
    object_type: told.objectType,
    v: told.version,
    value: told.value,
  };
  return `${JSON.stringify({ cursor: `${told.changeNumber}`, attributes })}\n`;
}

/** An account that is none of our mailboxes belongs to whoever speaks of it. */
function ownerOf({ service, session, parts }: PersonExchange): string {
  const accountId = parts['account']!;
  if (!service.mailboxes.get(accountId)) return session.personId;
  if (!service.mailboxes.ofPerson(session.personId, accountId)) throw notFound();
  return '';
}
