import type { Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { unconfirmed } from '../connection/unconfirmed';

/** In milliseconds: the first is for what is still on its way to the socket. */
const SHORTEST_LOOK = 20;
const LONGEST_LOOK = 500;

/**
 * Resolves once everything written to the socket has reached the other computer. The system takes in megabytes
 * long before they have left, so that nobody could tell later what of it was lost with the connection. False when
 * the connection has ended.
 */
export async function untilArrived(socket: Socket): Promise<boolean> {
  let before = Infinity;
  for (let wait = SHORTEST_LOOK; ; wait = Math.min(2 * wait, LONGEST_LOOK)) {
    await pause(wait);
    const underWay = (await unconfirmed(socket)) + socket.writableLength;
    // Of a socket that has just ended the system knows nothing any more either.
    if (!socket.writable) return false;
    if (underWay === 0) return true;
    // To the socket itself, this is silence.
    if (underWay < before) socket.setTimeout(socket.timeout ?? 0);
    before = underWay;
  }
}
