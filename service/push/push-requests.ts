import { readJson, textOf } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import { isPushAddress } from './push-messages';

/** GET /v1/push/key */
export function tellPushKey({ service }: PersonExchange): Answer {
  return { key: service.push.keys.publicKey };
}

/** POST /v1/push/subscribe. A browser comes again with the same at each start. */
export async function subscribe({ service, session, request }: PersonExchange): Promise<Answer> {
  const { endpoint, keys } = await readJson(request);
  const { p256dh, auth } = (keys ?? {}) as { p256dh?: unknown; auth?: unknown };
  const address = textOf(endpoint);
  const isComplete = textOf(p256dh) !== '' && textOf(auth) !== '';
  if (!isComplete || !isPushAddress(address, service.settings)) {
    throw new Refusal(400, 'That is no address for notifications.');
  }
  const subscription = { endpoint: address, keys: { p256dh: textOf(p256dh), auth: textOf(auth) } };
  if (!service.pushSubscriptions.save(session, subscription)) {
    throw new Refusal(409, 'This browser still gets the notifications of somebody else.');
  }
  return {};
}

/** POST /v1/push/unsubscribe */
export async function unsubscribe({ service, session, request }: PersonExchange): Promise<Answer> {
  const { endpoint } = await readJson(request);
  service.pushSubscriptions.remove(session.personId, textOf(endpoint));
  return {};
}
