import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** How many bytes the system still keeps for the other side; none where it does not tell. */
export async function unconfirmed({ localFamily, localPort, remotePort }: Socket): Promise<number> {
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
