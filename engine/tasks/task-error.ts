import { ConnectionLost } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import { errorKeyOf, KeyedError } from '../error-keys';
import type { TaskError } from '../model-json';

/** `key` is for the client to act on, `debuginfo` a key of its texts or the server's own words. */
export function taskErrorOf(error: unknown): TaskError {
  if (error instanceof KeyedError) return { key: error.key, debuginfo: error.message };
  if (error instanceof ServerRefusal) return { key: keyOf(error), debuginfo: error.response };
  if (error instanceof ConnectionLost) return { key: 'no-connection', debuginfo: error.message };
  return { key: 'failed', debuginfo: errorKeyOf(error, 'imap') };
}

function keyOf({ isForWantOfRights, isForWantOfRoom }: ServerRefusal): string {
  if (isForWantOfRoom) return 'no-room';
  return isForWantOfRights ? 'no-right' : 'refused';
}
