import { registerTaskClass } from '../database/tables';
import { readClientDraft } from '../drafts/client-draft';
import type { LocalMail } from '../local-mail';
import type { MessageJSON, ModelJSON, TaskJSON, ThreadJSON } from '../model-json';
import { ownerOfThread } from '../metadata/thread-owner';
import { leaveInDoubt } from '../sending/dispatch';
import { outgoingOf, type SendDraftTask } from '../tasks/send-draft-task';
import { StoredTasks } from '../tasks/stored-tasks';

/**
 * After a state file was damaged or lost: takes over what the database still knows of its notes. A
 * message that was about to be sent may have left, so it is not sent again, and the person is asked.
 */
export function completeState(mail: LocalMail): void {
  const { state } = mail;
  if (state.isComplete) return;
  completeTasks(mail);
  completeMetadata(mail);
  completeWrittenMail(mail);
  state.noteComplete();
}

function completeTasks(mail: LocalMail): void {
  const { state, store } = mail;
  const tasks = new StoredTasks(state);
  const begun = tasks.unfinished().filter(({ notes }) => notes !== undefined);
  if (state.isRemains) {
    for (const { task } of begun.filter(({ task }) => isSending(task))) {
      leaveInDoubt(state, outgoingOf(task as SendDraftTask));
    }
  }
  const known = new Set(begun.map(({ task }) => task.id));
  const lost = rowsOf<TaskJSON>(
    mail,
    "SELECT data FROM Task WHERE accountId = ? AND status = 'remote'",
  ).filter(({ id }) => !known.has(id) && tasks.finishedAt(id) === undefined);
  for (const task of lost) {
    if (isSending(task)) {
      const { draft } = task as SendDraftTask;
      const row = store.messagesNamed(draft.hMsgId)[0];
      const body = (row && store.body(row.id)) ?? '';
      const whole = { ...task, draft: { ...draft, body } };
      tasks.receive([whole]);
      leaveInDoubt(state, outgoingOf(whole));
    } else {
      giveUp(mail, task);
    }
  }
}

function isSending({ __cls }: TaskJSON): boolean {
  return __cls === 'SendDraftTask';
}

/** Nobody remembers what exactly it was to do: its mail is shown as it is on the server. */
function giveUp({ store, places }: LocalMail, task: TaskJSON): void {
  const { threadIds = [], messageIds = [] } = task as Partial<Record<string, readonly string[]>>;
  registerTaskClass(task.__cls);
  store.change('now', change => {
    const ofThreads = threadIds.flatMap(id => change.messagesOfThread(id).map(({ id }) => id));
    for (const id of [...ofThreads, ...messageIds]) places.show(change, id);
    change.save('Task', { ...task, status: 'cancelled' });
  });
}

/** Snooze times, reminders, scheduled drafts. */
function completeMetadata(mail: LocalMail): void {
  const { metadata, store } = mail;
  const named = 'accountId = ? AND id IN (SELECT id FROM ModelPluginMetadata)';
  for (const message of rowsOf<MessageJSON>(mail, `SELECT data FROM Message WHERE ${named}`)) {
    const known = new Set(metadata.ofMessage(message.id).map(({ pluginId }) => pluginId));
    for (const item of message.metadata.filter(({ pluginId }) => !known.has(pluginId))) {
      metadata.save({ class: 'Message', owner: message.id }, item);
    }
  }
  for (const thread of rowsOf<ThreadJSON>(mail, `SELECT data FROM Thread WHERE ${named}`)) {
    const known = new Set(store.metadataOfThread(thread.id).map(({ pluginId }) => pluginId));
    for (const item of thread.metadata.filter(({ pluginId }) => !known.has(pluginId))) {
      const { pluginId, v, value, decidedAt } = item;
      const owner = item.owner ?? ownerOfThread(store, thread.id, pluginId);
      if (owner === undefined) continue;
      // Decided anew now, it would outdo what other devices have decided since.
      if (decidedAt) metadata.saveHeard({ owner, pluginId, value, decidedAt }, v);
      else metadata.save({ class: 'Thread', owner }, item);
    }
  }
}

/** Drafts and sent mail that the server has no copy of. */
function completeWrittenMail(mail: LocalMail): void {
  const { drafts, sentMail, store } = mail;
  const written = rowsOf<MessageJSON>(
    mail,
    `SELECT data FROM Message JOIN EngineMessage ON EngineMessage.id = Message.id
      WHERE EngineMessage.accountId = ? AND digest = ''`,
  );
  const known = new Set(sentMail.withoutCopy().map(({ id }) => id));
  for (const message of written) {
    const { id, date, hMsgId } = message;
    const draft = { ...readClientDraft(message), body: store.body(id) ?? '' };
    if (!message.draft) {
      const sent = {
        taskId: id,
        headerMessageId: hMsgId,
        id,
        date,
        isMarked: false,
      };
      if (!known.has(id)) sentMail.add({ ...sent, draft });
    } else if (!drafts.get(hMsgId)) {
      drafts.save({ id, draft, savedAt: date * 1000, copies: [] });
    }
  }
}

function rowsOf<T extends ModelJSON>({ store, account }: LocalMail, sql: string): T[] {
  return store.database
    .all<{ data: string }>(sql, account.id)
    .map(({ data }) => JSON.parse(data) as T);
}
