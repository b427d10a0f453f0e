import type { PrintedMessageKeys } from '../../engine/model-json';
import type { LoggedLine } from './mail-log';
import type { EngineLine } from './published-lines';

/** Which session has got it, by mailbox and number. */
const givenTo = new Map<string, string>();
const MOST_REMEMBERED = 10_000;

const EXPIRATION = '{"type":"metadata-expiration"';

/**
 * Some lines make whoever gets them act: wake snoozed mail, forward by a rule. Only one of a mailbox's
 * browsers is to do that. The others hear of the same objects.
 */
export function lineFor(sessionId: string, mailboxId: string, line: LoggedLine): LoggedLine {
  const isExpiration = line.text.startsWith(EXPIRATION);
  if (!isExpiration && !line.text.includes('"fullSyncComplete":true')) return line;
  const key = `${mailboxId} ${line.number}`;
  const owner = givenTo.get(key) ?? sessionId;
  givenTo.set(key, owner);
  if (givenTo.size > MOST_REMEMBERED) givenTo.delete(givenTo.keys().next().value!);
  if (owner === sessionId) return line;
  const { number, text } = line;
  if (isExpiration) return { number, text: `{"type":"persist"${text.slice(EXPIRATION.length)}` };
  const change = JSON.parse(text) as EngineLine;
  const modelJSONs = (change.modelJSONs as readonly PrintedMessageKeys[]).map(
    ({ fullSyncComplete: _, ...message }) => message,
  );
  return { number, text: JSON.stringify({ ...change, modelJSONs }) };
}
