import { buffer } from 'node:stream/consumers';
import { withoutLostPictures } from '../../app/src/flux/models/utils/files-in-text';
import { cachedFilePath } from '../bodies/cached-files';
import { fetchMissingFiles } from '../bodies/missing-files';
import type { Engine } from '../engine';
import { composeMessage, messageKey, readHeaders, type PlannedSending } from '../message';
import type { FileJSON } from '../model-json';
import type { ClientDraft } from './client-draft';

/** A message as it travels. */
export interface Composed {
  readonly bytes: Buffer;
  /** Tells it apart from others with the same Message-ID. */
  readonly digest: string;
}

export interface Wording {
  readonly body: string;
  /** Unix seconds. */
  readonly date: number;
  /** For copies that only the user sees. */
  readonly showsBcc?: boolean;
  readonly plannedSending?: PlannedSending;
}

export type Compose = (wording: Wording) => Promise<Composed>;

/** Gets ready what the draft needs for its way. Returns what composes it, in one wording or several. */
export async function composerFor(engine: Engine, draft: ClientDraft): Promise<Compose> {
  const files = await fetchMissingFiles(
    engine,
    draft.files,
    file => !isOfAnswered(engine, draft, file),
  );
  const references = await referencesOf(engine, draft);
  return async ({ body, ...options }) => {
    const pathOf = cachedFilePath.bind(null, engine.configDir);
    const isWhole = files.length === draft.files.length;
    const text = isWhole ? body : withoutLostPictures(body, files);
    const outgoing = { ...draft, files, body: text };
    const source = composeMessage(outgoing, { ...options, references, pathOf });
    const bytes = await buffer(source);
    const header = bytes.subarray(0, bytes.indexOf('\r\n\r\n') + 4);
    return { bytes, digest: readHeaders(header, { time: 0, size: 0 }).digest };
  };
}

/** A picture of the quote. With its message gone for good, the answer leaves without it. */
function isOfAnswered({ ids, store }: Engine, { rthMsgId }: ClientDraft, file: FileJSON): boolean {
  if (!rthMsgId) return false;
  const isOfThisAccount = file.messageId === ids.message(messageKey(rthMsgId));
  return isOfThisAccount || store.message(file.messageId)?.hMsgId === rthMsgId;
}

/** What the answered message refers to itself: mail programs build conversations from the chain. */
async function referencesOf(
  { store, places, folders, server }: Engine,
  { rthMsgId, fwdMsgId }: ClientDraft,
): Promise<readonly string[]> {
  const related = rthMsgId || fwdMsgId;
  const answered = related && store.messagesNamed(related).find(({ draft }) => !draft);
  const [place] = answered ? places.of(answered.id) : [];
  const folder = place && folders.get(place.folderId);
  // Without the rest of the chain the answer still names the message itself.
  if (!folder || !server.isUp) return [];
  const read = server.once('task', session =>
    session.inFolder(folder.path, async open => {
      let chain: readonly string[] = [];
      if (!folders.isSame(folder.id, open)) return chain;
      for await (const { headers } of open.summaries([place.uid])) {
        const { references, inReplyTo } = readHeaders(headers, { time: 0, size: 0 });
        chain = references.length > 0 ? references : inReplyTo;
      }
      return chain;
    }),
  );
  return read.catch(() => []);
}
