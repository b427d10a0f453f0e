import { buffer } from 'node:stream/consumers';
import { cachedFilePath } from '../bodies/cached-files';
import { fetchMissingFiles } from '../bodies/missing-files';
import type { Engine } from '../engine';
import { composeMessage, readHeaders, type PlannedSending } from '../message';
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
  await fetchMissingFiles(engine, draft.files);
  const references = await referencesOf(engine, draft);
  return async ({ body, ...options }) => {
    const pathOf = cachedFilePath.bind(null, engine.configDir);
    const source = composeMessage({ ...draft, body }, { ...options, references, pathOf });
    const bytes = await buffer(source);
    const header = bytes.subarray(0, bytes.indexOf('\r\n\r\n') + 4);
    return { bytes, digest: readHeaders(header, { time: 0, size: 0 }).digest };
  };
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
