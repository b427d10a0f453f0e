import type { Engine } from '../engine';
import type { ReadingSession } from './reading-session';
import type { ServerConnection } from './server-connection';

/** To start a thread takes as long as to read so many messages. */
export const WORTH_A_THREAD = 300;

/** The connection for reading so many messages that nobody waits for. */
export function readerOf(
  { crawler, bulkReader }: Pick<Engine, 'crawler' | 'bulkReader'>,
  messages: number,
): ServerConnection<ReadingSession> {
  if (bulkReader.isUp) return bulkReader;
  // It may take a while to come, or never do, where the server allows few connections.
  if (messages >= WORTH_A_THREAD) bulkReader.prepare();
  return crawler;
}
