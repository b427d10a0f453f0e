import { hash } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { ConnectionLost } from '../connection/server-connection';
import { destroyDraft } from '../drafts/destroy-draft';
import { draftNamed, leftBy } from '../drafts/draft-row';
import type { Engine } from '../engine';
import type { MessageJSON } from '../model-json';
import { inTheirFolders, noteOf } from '../tasks/message-notes';
import { claimMessage, type Claim } from './claims';
import type { Outgoing } from './dispatch';

/** By this the client marks what a mail rule sends, and not the person. */
const MAIL_RULES = 'mail-rules';
const BETWEEN_LOOKS = 1000;
const MOST_LOOKS = 10;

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
    const claim = await claimWhereverItIs(engine, original, matter);
    return claim?.holder === 'another computer';
  } catch (error) {
    // Until the server has been asked, nobody knows.
    if (error instanceof ConnectionLost) return isForwardedElsewhere(engine, outgoing, giveWay);
    engine.log.write('A message to be forwarded could not be looked up', error);
    return false;
  }
}

/**
 * The rule may also have moved it, here or there, and what servers list of their folders can be a moment
 * old: then it is nowhere until the next look. Undefined when it has been deleted.
 */
async function claimWhereverItIs(
  engine: Engine,
  original: MessageJSON,
  matter: string,
): Promise<Claim | undefined> {
  let claim: Claim | undefined;
  for (let looks = 0; looks < MOST_LOOKS && engine.store.message(original.id); looks++) {
    if (looks > 0) await pause(BETWEEN_LOOKS);
    await inTheirFolders([noteOf(original, {}, engine)], engine, async (open, [place]) => {
      claim ??= await claimMessage(open, place.uid, matter, engine.state);
    });
    if (claim) break;
  }
  return claim;
}

/** Takes back what the rule has prepared here. */
export function dropForward(engine: Engine, headerMessageId: string): void {
  const draft = draftNamed(engine.store, headerMessageId);
  if (!draft) return;
  engine.store.change('now', change =>
    destroyDraft(change, engine, draft.id, leftBy(engine, draft)),
  );
}
