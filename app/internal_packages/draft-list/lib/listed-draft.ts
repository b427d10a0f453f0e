import { MutableQueryResultSet, type Message, type QueryResultSet } from 'quenby-exports';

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
