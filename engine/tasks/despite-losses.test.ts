import { expect, it, vi } from 'vitest';
import { ConnectionLost, type ServerConnection } from '../connection/server-connection';
import { despiteLosses } from './despite-losses';

const { waits } = vi.hoisted(() => ({ waits: [] as number[] }));
vi.mock('node:timers/promises', () => ({
  setTimeout: (wait: number) => Promise.resolve(waits.push(wait)),
}));

it.each([
  ['soon when the line holds for everybody else', () => 0, 62],
  ['late when the line is bad', () => waits.length, 542],
])('gives up %s', async (_, lossCount, seconds) => {
  waits.length = 0;
  const server = {
    get lossCount() {
      return lossCount();
    },
    use: () => Promise.resolve(),
  } as unknown as ServerConnection;
  const lose = () => Promise.reject(new ConnectionLost());
  const result = despiteLosses(server, lose, false, new AbortController().signal);
  await expect(result).rejects.toThrow(ConnectionLost);
  expect(waits.reduce((sum, wait) => sum + wait)).toBe(seconds * 1000);
});
