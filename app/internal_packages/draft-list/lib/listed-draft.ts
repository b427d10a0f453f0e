import {
  MutableQueryResultSet,
  QueryRange,
  type Message,
  type QueryResultSet,
} from 'quenby-exports';

/** A draft as a row of the list. */
export interface ListedDraft extends Message {
  /** The task that sends or saves it now. */
  readonly uploadTaskId?: string;
}

interface DraftTask {
  readonly id: string;
  readonly headerMessageId: string;
}

/** Marks the drafts that something is being done with. The stored drafts stay as they are. */
export function withTasks(
  drafts: QueryResultSet<ListedDraft>,
  tasks: readonly DraftTask[],
): QueryResultSet<ListedDraft> {
  const marked = new MutableQueryResultSet<ListedDraft>(drafts);
  for (const { id: uploadTaskId, headerMessageId } of tasks) {
    const draft = drafts.models().find(each => each?.headerMessageId === headerMessageId);
    if (draft) marked.updateModel(Object.assign(draft.clone(), { uploadTaskId }));
  }
  return marked.immutableClone();
}

/**
 * Shows the drafts that wait for a sync engine as they were written last. Those that the database does not
 * have at all come first: nothing else would lead to them.
 */
export function withWaiting(
  drafts: QueryResultSet<ListedDraft>,
  waiting: readonly Message[],
): QueryResultSet<ListedDraft> {
  if (waiting.length === 0) return drafts;
  const all = new MutableQueryResultSet<ListedDraft>(drafts);
  const added: string[] = [];
  for (const draft of waiting) {
    const { headerMessageId } = draft;
    const stored = drafts.models().find(each => each?.headerMessageId === headerMessageId);
    if (stored) {
      const { id, accountId } = stored;
      all.updateModel(Object.assign(draft.clone(), { id, accountId }));
    } else {
      added.push(draft.id);
      all.updateModel(draft);
    }
  }
  // No longer than the page that was asked for: the list takes a full one to mean that there is more.
  const { offset } = drafts.range();
  const limit = drafts.query()?.range().limit ?? Infinity;
  const ids = [...added, ...drafts.ids()].slice(0, limit);
  all.addIdsInRange(ids, new QueryRange({ offset, limit: ids.length }));
  return all.immutableClone();
}
