import { destroyDraft } from '../drafts/destroy-draft';
import { leftBy } from '../drafts/draft-row';
import { isOnlyBegun } from '../drafts/only-begun';
import type { RemovedDraft } from '../drafts/stored-drafts';
import type { TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface DestroyDraftTask extends TaskJSON {
  readonly messageIds: readonly string[];
  /** A person deletes them, and may take that back. */
  readonly keepsFiles?: boolean;
  /** Nobody has asked for it: what somebody has written in, or another device may have, stays. */
  readonly ifOnlyBegun?: boolean;
}

type Notes = { readonly id: string; readonly removed: RemovedDraft }[];

/** Deletes drafts. */
export const destroyDraftTask: TaskWork<DestroyDraftTask, Notes> = {
  lane: 'drafts',

  prepare: ({ messageIds, keepsFiles = false, ifOnlyBegun = false }, engine) =>
    messageIds.flatMap(id => {
      const message = engine.store.message(id);
      // What was sent meanwhile is no draft any more.
      if (!message?.draft) return [];
      const stored = engine.drafts.get(message.hMsgId);
      if (ifOnlyBegun && !(stored && isOnlyBegun(engine, stored))) return [];
      return [{ id, removed: { ...leftBy(engine, message), keepsFiles, isThrownAway: true } }];
    }),

  changeLocally(change, _task, notes, engine) {
    for (const { id, removed } of notes) destroyDraft(change, engine, id, removed);
  },
};
