import type { TaskJSON } from '../../engine/model-json';
import { davTaskClasses } from '../../engine/tasks/dav-task-classes';
import { withFilesOfDraft } from '../files/files-of-draft';
import { readJson, textOf } from '../http/body';
import type { Answer, MailboxExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import { takeInSchedule } from '../schedules/take-in-schedule';
import { inOrderOfDrafts } from './draft-order';
import type { MailboxEngine } from './mailbox-engine';
import { isOwnTask } from './own-tasks';

/** A message can go out with a text of its own for each recipient. */
const LARGEST_TASK = 64_000_000;

/** What browsers may have done. */
const CLASSES = new Set([
  'ChangeFolderTask',
  'ChangeRoleMappingTask',
  'ChangeStarredTask',
  'ChangeUnreadTask',
  'DestroyCategoryTask',
  'DestroyDraftTask',
  'ExpungeAllInFolderTask',
  'SendDraftTask',
  'SyncbackCategoryTask',
  'SyncbackDraftTask',
  'SyncbackMetadataTask',
  ...davTaskClasses,
]);

/** These name files to write, and the files would be on this machine. */
const WRITES_FILES = /^Get(Message|Many)RFC2822Task$/;

const MINUTES_TO_REMEMBER = 10;

/** Tasks that were cancelled before they came: each request travels by itself. */
const cancelledEarly = new Map<string, number>();

/**
 * POST /mail/:mailbox/tasks. What is accepted is performed, also after a power cut, and its end is
 * told on the stream: clients wait for that without limit.
 */
export async function acceptMessage({
  service,
  session,
  mailbox,
  request,
}: MailboxExchange): Promise<Answer> {
  const message = await readJson(request, LARGEST_TASK);
  const engine = service.engines.of(mailbox.id);
  switch (message['type']) {
    case 'queue-task': {
      const given = readTask(message['task'], mailbox.id);
      // At once, or what was taken back meanwhile would be sent.
      const task = takeInSchedule(service.schedules, given);
      const withFiles = withFilesOfDraft(service, session.personId, task);
      await inOrderOfDrafts(task, engine.database, withFiles, whole => acceptTask(engine, whole));
      return {};
    }
    case 'cancel-task':
      cancelTask(engine, textOf(message['taskId']));
      return {};
    case 'need-bodies': {
      const ids = message['ids'];
      if (!Array.isArray(ids) || !ids.every(id => typeof id === 'string')) break;
      if (ids.length > 0) engine.accept({ type: 'need-bodies', ids });
      return {};
    }
    case 'look-at-folders': {
      const ids = message['ids'];
      if (!Array.isArray(ids) || !ids.every(id => typeof id === 'string')) break;
      engine.lookAt(ids);
      return {};
    }
    case 'sync-calendar':
      engine.accept({ type: 'sync-calendar' });
      return {};
  }
  throw new Refusal(400, 'The mail service does not know this request.');
}

function readTask(value: unknown, mailboxId: string): TaskJSON {
  const task = (value ?? {}) as TaskJSON;
  const isWellFormed =
    textOf(task.id) !== '' && textOf(task.__cls) !== '' && task.aid === mailboxId;
  if (!isWellFormed || isOwnTask(task) || WRITES_FILES.test(task.__cls)) {
    throw new Refusal(400, 'The mail service does not accept this task.');
  }
  return task;
}

function acceptTask(engine: MailboxEngine, task: TaskJSON): void {
  // The engine would not answer once more, and be kept awake for it.
  if (engine.log.hasEnded(task.id)) return;
  const cancelledAt = cancelledEarly.get(task.id) ?? -Infinity;
  const isCancelled = cancelledAt > performance.now() - MINUTES_TO_REMEMBER * 60_000;
  if (CLASSES.has(task.__cls) && !isCancelled) {
    engine.accept({ type: 'queue-task', task });
    return;
  }
  // Refused, it would be shown as if the service could not be reached.
  if (!engine.log.noteEnded(task.id)) return;
  const modelJSONs = [{ ...task, status: 'cancelled' }];
  engine.publish({ type: 'persist', modelClass: 'Task', modelJSONs });
}

function cancelTask(engine: MailboxEngine, taskId: string): void {
  cancelledEarly.set(taskId, performance.now());
  for (const [id, time] of cancelledEarly) {
    if (time < performance.now() - MINUTES_TO_REMEMBER * 60_000) cancelledEarly.delete(id);
  }
  engine.accept({ type: 'cancel-task', taskId });
}
