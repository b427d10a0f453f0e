import type { Engine } from '../engine';
import { readStructure } from '../message';
import type { FileJSON } from '../model-json';
import { isCached, saveCachedFile } from './cached-files';

/** A file that is to be sent is neither here nor on the server. */
export class FileMissing extends Error {}

/** Fetches files of other messages that are about to be sent on: a forward names those it found. */
export async function fetchMissingFiles(engine: Engine, files: readonly FileJSON[]): Promise<void> {
  for (const file of files) {
    if (!(await isCached(engine.configDir, file))) await fetchFile(engine, file);
  }
}

async function fetchFile(engine: Engine, file: FileJSON): Promise<void> {
  const { account, configDir, downloader, folders, ids, places } = engine;
  const { id, messageId, filename } = file;
  const [place] = messageId ? places.of(messageId) : [];
  const folder = place && folders.get(place.folderId);
  const isFetched =
    folder &&
    (await downloader.use('task', session =>
      session.inFolder(folder.path, async open => {
        const structure = (await open.structures([place.uid])).get(place.uid);
        const owner = { ids, accountId: account.id, messageId };
        const all = structure ? readStructure(structure, owner).files : [];
        const part = all.find(({ json }) => json.id === id)?.part;
        const content = part && (await open.download(place.uid, part));
        if (content) await saveCachedFile(configDir, file, content);
        return !!content;
      }),
    ));
  if (!isFetched) throw new FileMissing(`The attachment “${filename}” could not be found.`);
}
