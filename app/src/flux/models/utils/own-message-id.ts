import { MESSAGE_ID_DOMAIN } from '../../../config/service-addresses';

/** For what is written in the client. It stays the same when the draft is saved and when it is sent. */
export function newMessageId(): string {
  return `${crypto.randomUUID().toUpperCase()}@${MESSAGE_ID_DOMAIN}`;
}

/** Whether a message was begun in the client, on whichever device. */
export function isOwnMessageId(headerMessageId: string): boolean {
  return headerMessageId.endsWith(`@${MESSAGE_ID_DOMAIN}`);
}
