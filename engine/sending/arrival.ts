import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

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

/** How many bytes the system still keeps for the other side; none where it does not tell. */
async function unconfirmed({ localFamily, localPort, remotePort }: Socket): Promise<number> {
  const table = `/proc/self/net/${localFamily === 'IPv6' ? 'tcp6' : 'tcp'}`;
  const lines = (await readFile(table, 'latin1').catch(() => '')).split('\n');
  const endOf = (port = 0) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  for (const line of lines) {
    const [, local, remote, , queues] = line.trim().split(/\s+/);
    if (local?.endsWith(endOf(localPort)) && remote?.endsWith(endOf(remotePort))) {
      return Number.parseInt(queues ?? '', 16) || 0;
    }
  }
  return 0;
}
