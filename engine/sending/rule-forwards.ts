import { forwardMatter } from '../../app/src/utils/rule-keywords';
import { ConnectionLost } from '../connection/server-connection';
import { destroyDraft } from '../drafts/destroy-draft';
import { draftNamed, leftBy } from '../drafts/draft-row';
import type { Engine } from '../engine';
import { isSentByRule } from '../message';
import type { StateFile } from '../state-file';
import { inTheirFolders, noteOf } from '../tasks/message-notes';
import { claimMessage } from './claims';
import type { Outgoing } from './dispatch';

/**
 * By which draft this computer forwards a message. The client hears again of mail for which its rules were cut
 * off, and then makes another draft.
 */
export const ruleForwardTables = [
  `CREATE TABLE IF NOT EXISTS RuleForward (
    headerMessageId TEXT NOT NULL,
    matter TEXT NOT NULL,
    draft TEXT NOT NULL,
    notedAt INTEGER NOT NULL,
    PRIMARY KEY (headerMessageId, matter)
  ) WITHOUT ROWID`,
];
const REMEMBERED_SECONDS = 90 * 24 * 60 * 60;

/**
 * Whether the mail server, or the same rule on another computer, has taken it upon itself to forward the message.
 * Claimed is as good as sent: should that computer vanish in between, the forward stands in its tasks and
 * leaves when it is back. To take over here would mean that each computer which was off for a while forwards
 * everything once more.
 */
export async function isForwardedAlready(
  engine: Engine,
  outgoing: Outgoing,
  giveWay: () => void,
): Promise<boolean> {
  const { draft } = outgoing;
  const original =
    isSentByRule(draft) &&
    engine.store.messagesNamed(draft.fwdMsgId ?? '').find(message => !message.draft);
  if (!original) return false;
  // Other rules may forward it to other people.
  const matter = forwardMatter(draft.to.map(({ email }) => email));
  if (draftFor(engine.state, original.hMsgId, matter, draft.hMsgId) !== draft.hMsgId) return true;
  // Without a connection this waits, and other messages need not.
  giveWay();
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
    if (error instanceof ConnectionLost) return isForwardedAlready(engine, outgoing, giveWay);
    engine.log.write('A message to be forwarded could not be looked up', error);
    return false;
  }
}

/** The one that is to forward the message: this one, if there is none yet. */
function draftFor(
  state: StateFile,
  headerMessageId: string,
  matter: string,
  draft: string,
): string {
  state.run('DELETE FROM RuleForward WHERE notedAt < unixepoch() - ?', REMEMBERED_SECONDS);
  state.run(
    `INSERT OR IGNORE INTO RuleForward (headerMessageId, matter, draft, notedAt)
      VALUES (?, ?, ?, unixepoch())`,
    headerMessageId,
    matter,
    draft,
  );
  return state.get<{ draft: string }>(
    'SELECT draft FROM RuleForward WHERE headerMessageId = ? AND matter = ?',
    headerMessageId,
    matter,
  )!.draft;
}

/** Takes back what the rule has prepared here. */
export function dropForward(engine: Engine, headerMessageId: string): void {
  const draft = draftNamed(engine.store, headerMessageId);
  if (!draft) return;
  engine.store.change('now', change =>
    destroyDraft(change, engine, draft.id, leftBy(engine, draft)),
  );
}
