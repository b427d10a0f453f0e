import { MESSAGE_ID_DOMAIN } from '../../../config/service-addresses';
import { digestOfText } from './late-text-id';

/** In place of the 4 that stands in a random UUID. */
const SIGNED_VERSION = '8';
const VERSION_AT = 14;
const SIGNATURE_AT = 24;
const UUID_LENGTH = 36;

/**
 * For what is written in the client. It stays the same when the draft is saved and when it is sent.
 *
 * @param writerId the person's id at the hosted service, which their own devices recognise them by. To anybody
 *   else it says nothing: each message has another signature.
 */
export function newMessageId(writerId?: string): string {
  const uuid = crypto.randomUUID().toUpperCase();
  return writerId ? signed(uuid, writerId) : `${uuid}@${MESSAGE_ID_DOMAIN}`;
}

/** For what is sent once, however often that is tried. It tells nothing of the account. */
export function messageIdOf(taskId: string, writerId?: string): string {
  if (!writerId) return `${taskId}@${MESSAGE_ID_DOMAIN}`;
  const digits = digestOfText(taskId) + digestOfText(`letter ${taskId}`);
  const uuid = digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
  return signed(uuid.toUpperCase(), writerId);
}

function signed(uuid: string, writerId: string): string {
  const start =
    uuid.slice(0, VERSION_AT) + SIGNED_VERSION + uuid.slice(VERSION_AT + 1, SIGNATURE_AT);
  return `${start}${signature(start, writerId)}@${MESSAGE_ID_DOMAIN}`;
}

/** Whether a message was begun in the client, on whichever device. */
export function isOwnMessageId(headerMessageId: string): boolean {
  return headerMessageId.endsWith(`@${MESSAGE_ID_DOMAIN}`);
}

/** Whether somebody else has begun it in the client. Without a signature, anybody may have. */
export function isSignedByAnother(headerMessageId: string, writerId: string): boolean {
  if (!isOwnMessageId(headerMessageId) || headerMessageId[VERSION_AT] !== SIGNED_VERSION)
    return false;
  const start = headerMessageId.slice(0, SIGNATURE_AT);
  return headerMessageId.slice(SIGNATURE_AT, UUID_LENGTH) !== signature(start, writerId);
}

function signature(start: string, writerId: string): string {
  return digestOfText(start + writerId)
    .slice(0, UUID_LENGTH - SIGNATURE_AT)
    .toUpperCase();
}
