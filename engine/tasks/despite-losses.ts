import { setTimeout as pause } from 'node:timers/promises';
import { ConnectionLost, type ServerConnection } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import { unlessAborted } from '../unless-aborted';
import type { BusyFolders } from './busy-folders';

/**
 * Milliseconds before each further try. By then several connections were lost over the same task; on the worst
 * line one of so many holds. What goes on longer is the task's own doing: something in it makes the server hang
 * up, and the tasks behind it must not wait for ever.
 */
const WAITS = [2, 10, 20, 30, 60, 60, 60, 60, 60, 60, 60, 60].map(seconds => seconds * 1000);
/** Between two tries while the server has had enough of this account. That can last for hours. */
const UNTIL_WELCOME = 3 * 60_000;
/** The same while it, or a folder, is only busy. */
const UNTIL_FREE = 15_000;
/** Waits in a row in which the line held. Then it is certain sooner. */
const ENOUGH_CALM = 4;

/**
 * Does a task's half on the server, and again when the connection is lost on the way, or when the server only asks
 * for patience: that is not its no. `work` is told whether an earlier try may have done part of it. With `busyFolders`
 * the patience for these has an end.
 */
export async function despiteLosses<Result>(
  server: ServerConnection,
  work: (isRepeat: boolean) => Promise<Result>,
  isRepeat: boolean,
  callOff: AbortSignal,
  busyFolders?: BusyFolders,
): Promise<Result> {
  let busy: ServerRefusal | undefined;
  let calm = 0;
  let losses = 0;
  for (let hasTried = isRepeat; ; hasTried = true) {
    try {
      const result = await work(hasTried);
      if (busy) busyFolders?.forget(busy);
      return result;
    } catch (error) {
      if (error instanceof ServerRefusal && error.isPassing) {
        if (busyFolders?.isEnough(error, UNTIL_FREE)) throw error;
        busy = error;
        await unlessAborted(pause(error.isForTooMuch ? UNTIL_WELCOME : UNTIL_FREE), callOff);
        continue;
      }
      const wait = WAITS[losses++];
      if (!(error instanceof ConnectionLost) || wait === undefined || calm >= ENOUGH_CALM) {
        throw error;
      }
      // What else waits for the connection goes first, or new mail would come no more either.
      const others = server.use('background', session => session.proveAlive());
      await unlessAborted(
        others.catch(() => undefined),
        callOff,
      );
      const { lossCount } = server;
      await unlessAborted(pause(wait), callOff);
      calm = server.lossCount === lossCount ? calm + 1 : 0;
    }
  }
}
