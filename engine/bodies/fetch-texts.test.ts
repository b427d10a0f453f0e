/*
 * Runs `fetchTexts` over four places of one folder whose server refuses every question that
 * includes uid 3. What arrives and what is handed to `onBroken` are gathered apart, which shows
 * whether a refusal costs one message or the whole folder.
 */
import { expect, it } from 'vitest';
import type { ReadingSession } from '../connection/reading-session';
import type { ServerConnection } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import type { FolderJSON } from '../model-json';
import { fetchTexts } from './fetch-texts';

// With FETCH refused, [1, 2, 3, 4] is halved to [1, 2] and [3, 4], then [3] and [4], so only 3 is
// passed over. A refused SELECT ends the work without halving, so nothing comes and nothing counts
// as broken.
it.each([
  ['one message', 'FETCH in INBOX', [1, 2, 4], [3]],
  ['the folder', 'SELECT INBOX', [], []],
])('goes on with the others when the server refuses %s', async (_what, refused, come, broken) => {
  const open = {
    async *smallSources(uids: readonly number[]) {
      // Thrown before the first yield, so 1 and 2 are not delivered from the failed question and
      // then again from its half.
      if (uids.includes(3)) throw new ServerRefusal(refused, 'Disk trouble');
      for (const uid of uids) yield { uid, source: Buffer.from('Subject: a\r\n\r\nb'), size: 16 };
    },
  };
  const run = (_urgency: string, work: (session: unknown) => unknown) =>
    work({ inFolder: (_path: string, inside: (folder: unknown) => unknown) => inside(open) });
  // `inPieces` takes `once` for several places and `use` for a single one, so both must answer.
  const connection = { use: run, once: run } as unknown as ServerConnection<ReadingSession>;
  const places = [1, 2, 3, 4].map(uid => ({ uid, messageId: `${uid}` }) as Place);
  const engine = { places: { stillIn: (_: unknown, some: unknown) => some } } as unknown as Engine;
  const found: number[] = [];
  const passedOver: number[] = [];
  const source = { engine, connection: () => connection, folder: { path: 'INBOX' } as FolderJSON };
  const onBroken = ({ uid }: Place) => void passedOver.push(uid);
  for await (const piece of fetchTexts({ ...source, onBroken }, places)) {
    found.push(...piece.places.map(({ uid }) => uid));
  }
  expect([found, passedOver]).toEqual([come, broken]);
});
