import { leftBy } from '../drafts/draft-row';
import type { RemovedDraft } from '../drafts/stored-drafts';
import type { TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface DestroyDraftTask extends TaskJSON {
  readonly messageIds: readonly string[];
}

type Notes = { readonly id: string; readonly removed: RemovedDraft }[];

/** Deletes drafts. The server's copies go later, and until then nobody looks at them. */
export const destroyDraftTask: TaskWork<DestroyDraftTask, Notes> = {
  lane: 'drafts',

  prepare: ({ messageIds }, engine) =>
    messageIds.flatMap(id => {
      const message = engine.store.message(id);
      // What was sent meanwhile is no draft any more.
      return message?.draft ? [{ id, removed: leftBy(engine, message) }] : [];
    }),

  changeLocally(change, _task, notes, { drafts, metadata }) {
    for (const { id, removed } of notes) {
      drafts.remove(removed);
      metadata.forget({ class: 'Message', owner: id });
      const message = change.message(id);
      if (message) change.removeMessage(message);
    }
  },
};
