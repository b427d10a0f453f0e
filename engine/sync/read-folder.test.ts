import { expect, it } from 'vitest';
import type { ReadableFolder } from '../connection/reading-session';
import type { FolderState } from '../folders/folders';
import { OlderMail } from './read-folder';

it('goes back to what was counted when the messages were listed, in their present numbering', async () => {
  const older = new OlderMail();
  const listedSince = async (uidValidity: number, highestModseq: string) => {
    const open = { uidValidity, uids: async () => [1, 2, 3] } as unknown as ReadableFolder;
    await older.newest(open, { lowestUid: 4 } as FolderState, 1);
    return older.listedSince(highestModseq);
  };
  expect(await listedSince(7, '500')).toBe('500');
  expect(await listedSince(7, '510')).toBe('500');
  // The server has numbered the folder anew.
  expect(await listedSince(8, '3')).toBe('3');
});
