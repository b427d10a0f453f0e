import type { Engine } from '../engine';
import { idForDraft } from '../drafts/draft-row';
import type { MetadataJSON } from '../model-json';
import type { Outgoing } from '../sending/dispatch';
import { unlessAborted } from '../unless-aborted';

/** The packages that mark each recipient's copy, for the hosted service to count who reads it. */
export const MARKING_PACKAGES: readonly string[] = ['open-tracking', 'link-tracking'];

const LONGEST_ANSWER_TIME = 15_000;

/**
 * Tells the hosted service of the marks in a message, before it leaves. Links that the service does not
 * know would lead nowhere: without its word everybody gets the message as the sender wrote it.
 */
export async function withKnownMarks(
  engine: Engine,
  outgoing: Outgoing,
  callOff: AbortSignal,
): Promise<Outgoing> {
  const { hostedService: service, server, account, log } = engine;
  const { draft, perRecipientBodies } = outgoing;
  const marks = draft.metadata.filter(isMark);
  if (!service || !perRecipientBodies || marks.length === 0) return outgoing;
  try {
    // Offline the message waits for a connection, and so does this.
    await unlessAborted(
      server.use('task', session => session.proveAlive()),
      callOff,
    );
    const id = idForDraft(engine, draft.hMsgId);
    const signal = AbortSignal.any([callOff, AbortSignal.timeout(LONGEST_ANSWER_TIME)]);
    // Whose copy it was stands in an address that anybody can change.
    const recipients = [...draft.to, ...draft.cc, ...draft.bcc].map(({ email }) => email);
    const about = { objectType: 'message', headerMessageId: draft.hMsgId, recipients };
    for (const { pluginId, v: version, value } of marks) {
      const body = { ...about, version, value };
      const response = await service.ask(`/metadata/${account.id}/${id}/${pluginId}`, signal, body);
      await response.body?.cancel();
    }
    return outgoing;
  } catch (error) {
    callOff.throwIfAborted();
    log.write('A message goes without marks, since the hosted service does not know them', error);
    return withoutMarks(outgoing);
  }
}

/** Still one letter for each recipient: what has left is counted by them when a send is repeated. */
function withoutMarks(outgoing: Outgoing): Outgoing {
  const { draft, perRecipientBodies } = outgoing;
  const body = perRecipientBodies!['self'] ?? draft.body;
  const metadata = draft.metadata.map(item =>
    isMark(item) ? { ...item, v: item.v + 1, value: null } : item,
  );
  return { ...outgoing, draft: { ...draft, body, metadata }, perRecipientBodies: { self: body } };
}

function isMark({ pluginId, value }: MetadataJSON): boolean {
  return MARKING_PACKAGES.includes(pluginId) && Object.keys(value ?? {}).length > 0;
}
