import type { MailChange } from '../mail/mail-change';
import type { SharedValue } from './stored-metadata';

/** Takes in what the person has decided on another device, unless they have decided anew since. */
export function takeDecision(change: MailChange, decision: SharedValue): void {
  const { metadata } = change;
  const { owner, pluginId, decidedAt } = decision;
  const threadId = change.threadKnowing(owner);
  const known =
    threadId === undefined ? metadata.ofThread([owner]) : change.metadataOfThread(threadId);
  const current = known.find(item => item.pluginId === pluginId);
  if (current?.decidedAt && current.decidedAt >= decidedAt) return;
  // It may not have been read from the mail server yet; then it finds the value waiting.
  metadata.saveHeard(decision, (current?.v ?? 0) + 1);
  if (current?.owner && current.owner !== owner) metadata.forgetReplaced(current.owner, pluginId);
  if (threadId !== undefined) change.printThread(threadId);
}
