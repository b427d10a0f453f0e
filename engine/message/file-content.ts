import { buffer } from 'node:stream/consumers';
import { textOfBytes } from './charset';
import { isCalendar, type FilePart } from './structure';

/**
 * A file as it is stored. Whoever reads a calendar takes it for UTF-8, and only its mail says in which charset it
 * was written.
 */
export function storedContent({ json, charset }: FilePart, content: Buffer): Buffer {
  return isCalendar(json) ? Buffer.from(textOfBytes(content, charset)) : content;
}

/** The same for what may be too large to be held in memory. No calendar is. */
export async function* storedPieces(
  file: FilePart,
  pieces: AsyncIterable<Buffer>,
): AsyncGenerator<Buffer> {
  if (isCalendar(file.json)) yield storedContent(file, await buffer(pieces));
  else yield* pieces;
}
