import { hash } from 'node:crypto';
import { ConnectionLost } from '../connection/server-connection';
import { destroyDraft } from '../drafts/destroy-draft';
import { draftNamed, leftBy } from '../drafts/draft-row';
import type { Engine } from '../engine';
import { inTheirFolders, noteOf } from '../tasks/message-notes';
import { claimMessage } from './claims';
import type { Outgoing } from './dispatch';

/** By this the client marks what a mail rule sends, and not the person. */
const MAIL_RULES = 'mail-rules';

/**
 * Whether the same rule on another computer has taken it upon itself to forward the message. Claimed is as
 * good as sent: should that computer vanish in between, the forward stands in its tasks and leaves when it
 * is back. To take over here would mean that each computer which was off for a while forwards everything
 * once more.
 */
export async function isForwardedElsewhere(
  engine: Engine,
  outgoing: Outgoing,
  giveWay: () => void,
): Promise<boolean> {
  const { draft } = outgoing;
  const isOfRule = draft.metadata.some(({ pluginId, value }) => pluginId === MAIL_RULES && value);
  const original =
    isOfRule && engine.store.messagesNamed(draft.fwdMsgId ?? '').find(message => !message.draft);
  if (!original) return false;
  // Without a connection this waits, and other messages need not.
  giveWay();
  // Other rules may forward it to other people.
  const recipients = draft.to.map(({ email }) => email.trim().toLowerCase()).sort();
  const matter = `forwards-${hash('sha256', recipients.join()).slice(0, 8)}`;
  try {
    let isElsewhere = false;
    // The rule may also have moved it, here or there.
    await inTheirFolders([noteOf(original, {}, engine)], engine, async (open, [place]) => {
      const claim = await claimMessage(open, place.uid, matter, engine.state);
      isElsewhere ||= claim?.holder === 'another computer';
    });
    return isElsewhere;
  } catch (error) {
    // Until the server has been asked, nobody knows.
    if (error instanceof ConnectionLost) return isForwardedElsewhere(engine, outgoing, giveWay);
    engine.log.write('A message to be forwarded could not be looked up', error);
    return false;
  }
}

/** Takes back what the rule has prepared here. */
export function dropForward(engine: Engine, headerMessageId: string): void {
  const draft = draftNamed(engine.store, headerMessageId);
  if (!draft) return;
  engine.store.change('now', change =>
    destroyDraft(change, engine, draft.id, leftBy(engine, draft)),
  );
}
