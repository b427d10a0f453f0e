import { expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { ImapSession } from '../connection/imap-session';
import type { LocalMail } from '../local-mail';
import { readChanges } from './read-changes';
import type { Reading } from './reading';

const folder = { id: 'f', aid: 'a1', role: '', path: 'Work', __cls: 'Folder' } as const;

/** A folder on a server that answers with what `open` says. */
function readingOf(engine: LocalMail, open: object): Reading<ImapSession> {
  const session = { inFolder: (_: string, work: (there: object) => unknown) => work(open) };
  const connection = { use: (_: string, work: (there: object) => unknown) => work(session) };
  return { engine, connection, urgency: 'news', folder } as unknown as Reading<ImapSession>;
}

it('compares again after a search that has found nothing for a while', async () => {
  const { mail: engine, remove } = await newLocalMail();
  const { store, folders } = engine;
  const begun = { uidValidity: 1, uidNext: 9, lowestUid: 1, highestModseq: '10' };
  store.change('now', change => folders.beginState(change, 'f', { ...begun, flagsCheckedAt: 0 }));

  const compared = new Map<string, string>();
  const look = async (found: readonly number[]) => {
    const listed: number[] = [];
    const open = {
      ...{ ...begun, exists: 4, uids: async () => found },
      // Another program leaves it lying.
      uidsMarkedAsDeleted: async () => (found.length > 0 ? [8] : []),
      changesSince: async () => ({ flags: [], vanished: [], highestModseq: '10' }),
      async listed(uids: readonly number[]) {
        listed.push(...uids);
        return [];
      },
    };
    await readChanges(readingOf(engine, open), compared);
    return listed;
  };
  expect(await look([])).toEqual([]);
  expect(await look([5, 6, 7])).toEqual([5, 6, 7]);
  // There is no more to be found: the server goes on counting what is marked as deleted.
  expect(await look([5, 6, 7])).toEqual([]);

  remove();
});

it('asks again for marks of messages that came in during the last look', async () => {
  const { mail: engine, remove } = await newLocalMail();
  const { store, folders } = engine;
  const begun = { uidValidity: 1, uidNext: 9, lowestUid: 9, highestModseq: '10' };
  store.change('now', change => folders.beginState(change, 'f', { ...begun, flagsCheckedAt: 0 }));

  const asked: string[] = [];
  const look = async (meanwhile: () => void) => {
    const open = {
      ...{ ...begun, highestModseq: '50', exists: 0 },
      async changesSince(modseq: string) {
        asked.push(modseq);
        return { flags: [], vanished: [], highestModseq: '50' };
      },
      async listed() {
        meanwhile();
        return [];
      },
    };
    await readChanges(readingOf(engine, open), new Map());
  };
  // They were listed when the count stood where this look begins.
  await look(() => store.change('now', change => folders.lookAgainFrom(change, 'f', '10')));
  await look(() => undefined);
  await look(() => undefined);
  expect(asked).toEqual(['10', '10', '50']);

  remove();
});
