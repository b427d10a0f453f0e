import { SHARED_PACKAGES } from '../../engine/metadata/stored-metadata';
import { readJson, textOf } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { beginLines } from '../http/lines';
import { Refusal } from '../http/refusal';
import { readOn } from '../mail/stream-request';
import { isStillTheirs, scopeOf, sharedScopeOf, type Scope } from '../moments/scope';
import type { MarkedValue } from './marked-value';
import type { ToldMetadata } from './told-metadata';

const BETWEEN_SIGNS_OF_LIFE = 15_000;

/**
 * POST /metadata/:account/:object/:plugin: an engine elsewhere is about to send a marked message, or has put a
 * conversation off. Then the object is a Message-ID, and the version the time at which it was decided.
 */
export async function takeMetadata(exchange: PersonExchange): Promise<Answer> {
  const { service, parts, request } = exchange;
  const { objectType, version, value, headerMessageId, recipients, emailAddress } =
    await readJson(request);
  const isValue = value === null || (typeof value === 'object' && !Array.isArray(value));
  if (!isValue || !Number.isInteger(version)) {
    throw new Refusal(400, 'There is no metadata in this request.');
  }
  const pluginId = parts['plugin']!;
  const objectId = parts['object']!;
  if (SHARED_PACKAGES.includes(pluginId)) {
    const decision = { owner: objectId, pluginId, value: value as MarkedValue | null };
    const scope = sharedScopeOf(exchange, textOf(emailAddress));
    service.sharedValues.tell(scope, { ...decision, decidedAt: version as number });
    return {};
  }
  service.tracking.tell({
    ...scopeOf(exchange),
    objectId,
    pluginId,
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
  scopeOf(exchange);
  return { cursor: `${exchange.service.told.lastChange}` };
}

/** GET /deltas/:account/streaming: what was told and counted since the cursor, and then all that follows. */
export async function streamMetadata(exchange: PersonExchange): Promise<void> {
  const { service, session, query, response } = exchange;
  const own = scopeOf(exchange);
  const shared = sharedScopeOf(exchange, query.get('address') ?? '');
  const given = Number(query.get('cursor') || 0);
  // Of a store that is gone: then everything is news.
  let position = given <= service.told.lastChange ? given : 0;
  let wake = () => undefined as void;
  const listener = () => wake();
  service.told.listeners.add(listener);
  const forgetEnd = service.sessions.onEnd(session.id, () => response.end());
  const signs = setInterval(() => {
    // The right to a mailbox can go while somebody listens.
    if (!isStillTheirs(exchange, own) || !isStillTheirs(exchange, shared)) response.end();
    else if (!response.writableNeedDrain) response.write('\n');
  }, BETWEEN_SIGNS_OF_LIFE);
  response.on('close', () => {
    clearInterval(signs);
    service.told.listeners.delete(listener);
    forgetEnd();
    wake();
  });
  beginLines(response);
  response.write('\n');
  while (!response.writableEnded && !response.destroyed) {
    const changes = service.told.changedSince(own, shared, position);
    if (changes.length === 0) {
      await new Promise<void>(resolve => (wake = resolve));
      continue;
    }
    position = changes.at(-1)!.changeNumber;
    if (!response.write(changes.map(told => lineOf(told, own)).join(''))) await readOn(response);
  }
}

/** Clients take a cursor for one only when it is text, and know the account by the id that they have named. */
function lineOf(told: ToldMetadata, { accountId }: Scope): string {
  const attributes = {
    aid: accountId,
    object_id: told.objectId,
    plugin_id: told.pluginId,
    object_type: told.objectType,
    v: told.version,
    value: told.value,
  };
  return `${JSON.stringify({ cursor: `${told.changeNumber}`, attributes })}\n`;
}
