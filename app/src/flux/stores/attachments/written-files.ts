import { askHost } from '../../../platform/host-requests';
import { watchFile } from '../../../platform/text-files';
import type { File } from '../../models/file';
import { Message } from '../../models/message';
import { DatabaseStore } from '../database-store';
import { changeFiles } from './draft-files';

/** By id: files of drafts that are open in other programs, or were. */
const followed = new Set<string>();

/**
 * Has a draft saved when somebody writes into its file. Otherwise another device would send the empty form, and the
 * one that they have filled in would go with the draft.
 */
export async function saveWhatIsWrittenInto({ id }: File, path: string): Promise<void> {
  if (followed.has(id)) return;
  followed.add(id);
  const watch = await watchFile(path, () => void save().catch(AppEnv.reportError));
  const save = async () => {
    // Between the old file and the new one there may be none.
    if (!(await askHost('files:exists', path))) return;
    const drafts = await DatabaseStore.findAll(Message, [Message.attributes.draft.equal(true)]);
    const draft = drafts.find(({ files }) => files.some(file => file.id === id));
    if (!draft) {
      followed.delete(id);
      watch.dispose();
      return;
    }
    const { size } = await askHost('files:stat', path);
    await changeFiles(draft.headerMessageId, files =>
      files.map(file => (file.id === id ? Object.assign(file.clone(), { size }) : file)),
    );
  };
}
