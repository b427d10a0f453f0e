import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { engineAccount } from '../../testing/engine';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON } from '../model-json';

const ann = 'ann@example.org';
const SOON = { timeout: 15_000 };
const bed = new EngineBed();

it('does what was asked for offline before the program was updated', async () => {
  for (const folder of ['Trash', 'Old']) bed.server.deliver(ann, letter('Away'), folder);
  const { id: accountId } = engineAccount(bed.server);
  const former = await bed.start();
  await expect.poll(() => bed.stored('Thread').length, SOON).toBe(2);
  const trash = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'trash');

  const networks = [bed.server.imap.network, bed.server.smtp.network];
  for (const network of networks) network.offline = true;
  for (const network of networks) network.cut();
  const draft = clientDraft(accountId);
  const tasks = [
    former.queue('SendDraftTask', { draft }),
    former.queue('DestroyCategoryTask', { path: 'Old' }),
    former.queue('ExpungeAllInFolderTask', { folder: trash }),
  ];
  await expect.poll(() => bed.stored('Task').length, SOON).toBe(3);
  await former.kill();

  const state = new Sqlite(join(bed.configDir, `drovan-${accountId}.state`));
  state.exec(`UPDATE StoredTask SET notes = CASE task ->> '$.__cls'
    WHEN 'ExpungeAllInFolderTask' THEN json_remove(notes, '$.leaving', '$.time') ELSE 'null' END`);
  state.close();
  for (const network of networks) network.offline = false;

  const updated = await bed.start();
  for (const id of tasks) expect((await updated.endOf(id)).error).toBeUndefined();
  expect(bed.server.received).toHaveLength(1);
  // What lay in the folder has come there only now.
  expect(await bed.onServer('Trash')).toHaveLength(1);
  const left = await bed.otherProgram(async program => program.list());
  expect(left.map(({ path }) => path)).not.toContain('Old');
}, 60_000);
