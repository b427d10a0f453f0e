import { randomInt } from 'node:crypto';
import { createServer } from 'node:net';

/** For a program that must be told its port. */
export const findFreePort = () => findFreePorts([0]);

/**
 * For a program that listens at several ports, which lie at fixed distances from the first. Not among
 * those that the system gives to whoever asks: one of them could be taken at any moment.
 */
export async function findFreePorts(distances: readonly number[]): Promise<number> {
  for (;;) {
    const first = randomInt(10_000, 31_000);
    const areFree = await Promise.all(distances.map(distance => isFree(first + distance)));
    if (areFree.every(Boolean)) return first;
  }
}

function isFree(port: number): Promise<boolean> {
  return new Promise(resolve => {
    const server = createServer();
    server.once('error', () => resolve(false));
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(true)));
  });
}
