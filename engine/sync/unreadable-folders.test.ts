import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON } from '../model-json';
import type { Obstacles } from '../../app/src/flux/models/obstacles';

const ann = 'ann@example.org';
const SOON = { timeout: 15_000 };
const bed = new EngineBed({ imap: { hasFolderRights: true } });

it('tells the person of a folder that fails at each look, until it does no more', async () => {
  for (const folder of ['INBOX', 'Plans', 'Closed'])
    bed.server.deliver(ann, letter(folder), folder);
  await bed.giveRights('Closed', 'l');
  const engine = await bed.start();
  await expect.poll(() => bed.stored('Message').length, SOON).toBe(2);
  // Nor does the other one seem to be read for ever, which is closed to the person.
  const busy = () => bed.stored<FolderJSON>('Folder').filter(({ localStatus }) => localStatus.busy);
  await expect.poll(busy, SOON).toEqual([]);

  const change = (sql: string) => {
    const database = new Sqlite(join(bed.configDir, 'larchfield.db'), { timeout: 5000 });
    database.exec(sql);
    database.close();
  };
  change(`CREATE TRIGGER Fault BEFORE INSERT ON Message WHEN NEW.data LIKE '%Next plan%'
    BEGIN SELECT RAISE(ABORT, 'Fault'); END`);
  bed.server.deliver(ann, letter('Next plan'), 'Plans');
  const isTold = (path: string | null) => () => {
    engine.send({ type: 'wake-workers' });
    const states = engine.lines.filter(({ modelClass }) => modelClass === 'ProcessState');
    const last = states.at(-1)?.modelJSONs[0] as Obstacles | undefined;
    return last?.unreadableFolder === path;
  };
  await expect.poll(isTold('Plans'), SOON).toBe(true);
  change('DROP TRIGGER Fault');
  await expect.poll(isTold(null), SOON).toBe(true);
  await expect.poll(() => bed.stored('Message').length, SOON).toBe(3);
});
