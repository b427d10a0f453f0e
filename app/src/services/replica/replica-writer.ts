import { statementsForDelta, type Statement } from '../../flux/models/database-rows';
import type { Delta } from '../../flux/models/engine-protocol';
import type { Message } from '../../flux/models/message';
import type { Model } from '../../flux/models/model';
import type { ModelJSON } from '../../flux/models/utils/model-json';
import { DatabaseChangeRecord } from '../../flux/stores/database-change-record';
import { DatabaseStore } from '../../flux/stores/database-store';
import { browserDraftId } from '../../flux/stores/drafts/new-draft-id';
import { Task } from '../../flux/tasks/task';
import { WorkInSlices } from '../../utils/work-in-slices';
import type { BrowserDatabase } from '../browser-database';
import {
  draftToStore,
  isUndelivered,
  noteEndOfTask,
  setDraftsAside,
  withoutOlderDrafts,
} from './local-drafts';
import { indexOthers, indexThreads, threadsToIndex } from './replica-search';
import { writeInTurn } from './write-queue';

/** Few enough for the page to draw its next frame in time, and for the worker to answer a click. */
const OBJECTS_AT_ONCE = 100;

interface ApplyOptions {
  /** Leaves it to `rebuildSearchIndex` to make the objects findable. */
  readonly deferSearchIndex?: boolean;
  /** Stored together with the objects, or not at all. */
  readonly alongside?: readonly Statement[];
}

/**
 * Stores changed objects in the replica and tells everybody, as the sync engine and its bridge do on a
 * desktop. All lines are stored, or none.
 */
export async function applyDrovanDeltas(
  webDb: BrowserDatabase,
  lines: readonly Delta[],
  options: ApplyOptions = {},
): Promise<void> {
  await writeInTurn(webDb, () => store(webDb, lines, options), announceAll);
}

/**
 * A draft as it has been written in this page, before the hosted service says anything about it.
 *
 * @param isTold whether views are to show it so
 * @param alongside stored together with the draft, or not at all
 */
export async function applyDraft(
  webDb: BrowserDatabase,
  draft: ModelJSON,
  { isTold = true, alongside = [] }: { isTold?: boolean; alongside?: readonly Statement[] } = {},
): Promise<void> {
  const write = async () => {
    const current = await draftToStore(webDb, draft);
    if (!current) return [];
    const line: Delta = { type: 'persist', modelClass: 'Message', modelJSONs: [current] };
    const stored = await storeLine(webDb, line, { deferSearchIndex: true });
    await webDb.batch(alongside);
    return stored;
  };
  await writeInTurn(webDb, write, isTold ? announceAll : undefined);
}

/** The service has what was written in a draft after another device had sent it: it tells what became of that. */
export async function dropSetAside(
  webDb: BrowserDatabase,
  { accountId: aid, headerMessageId: hMsgId }: Pick<Message, 'accountId' | 'headerMessageId'>,
): Promise<void> {
  if (isUndelivered(hMsgId)) return;
  // The plus keeps SQLite from looking through all messages of the account instead.
  const sql = 'SELECT 1 FROM Message WHERE headerMessageId = ? AND +accountId = ? AND NOT draft';
  const sent = await webDb.all(sql, [hMsgId, aid]);
  if (sent.length === 0) return;
  const draft = { id: browserDraftId(hMsgId), aid, hMsgId, draft: true, __cls: 'Message' };
  await applyDrovanDeltas(webDb, [
    { type: 'unpersist', modelClass: 'Message', modelJSONs: [draft] },
  ]);
}

/** Deletes objects of one class, and leaves it to the caller to tell of it. */
export async function unpersistModels(
  webDb: BrowserDatabase,
  modelClass: string,
  modelJSONs: readonly ModelJSON[],
): Promise<readonly Model[]> {
  const { models, statements } = statementsForDelta({ type: 'unpersist', modelClass, modelJSONs });
  await writeInTurn(webDb, () => webDb.batch(statements));
  return models;
}

async function store(
  webDb: BrowserDatabase,
  lines: readonly Delta[],
  options: ApplyOptions,
): Promise<DatabaseChangeRecord[]> {
  const applied: DatabaseChangeRecord[] = [];
  for (const line of lines) {
    const drafts = await setDraftsAside(webDb, line);
    applied.push(...(await storeLine(webDb, withoutOlderDrafts(line), options)));
    const aside: Delta = { type: 'persist', modelClass: 'Message', modelJSONs: drafts };
    applied.push(...(await storeLine(webDb, aside, options)));
  }
  await webDb.batch(options.alongside ?? []);
  return applied;
}

async function storeLine(
  webDb: BrowserDatabase,
  { type, modelClass, modelJSONs }: Delta,
  { deferSearchIndex = false }: ApplyOptions,
): Promise<DatabaseChangeRecord[]> {
  const stored: DatabaseChangeRecord[] = [];
  for (let start = 0; start < modelJSONs.length; start += OBJECTS_AT_ONCE) {
    const some = modelJSONs.slice(start, start + OBJECTS_AT_ONCE);
    const line = { type, modelClass, modelJSONs: some };
    const { models, statements } = statementsForDelta(line);
    if (models.length === 0) continue;
    const threadIds = deferSearchIndex ? [] : await threadsToIndex(webDb, line);
    await webDb.batch(statements);
    if (!deferSearchIndex) await makeFindable(webDb, line, threadIds);
    const objects = { objectClass: modelClass, objects: models, objectsRawJSON: some };
    stored.push(new DatabaseChangeRecord({ type, ...objects }));
  }
  return stored;
}

/** Mail that cannot be found is better than mail that is not there. */
async function makeFindable(webDb: BrowserDatabase, line: Delta, threadIds: readonly string[]) {
  try {
    await indexThreads(webDb, threadIds);
    await indexOthers(webDb, line);
  } catch (error) {
    console.error('[browser-writer] search index update failed:', (error as Error).message);
  }
}

/** Every list looks at every object. */
async function announceAll(records: readonly DatabaseChangeRecord[]): Promise<void> {
  const slices = new WorkInSlices();
  for (const record of records) {
    announce(record);
    await slices.pause();
  }
}

function announce(record: DatabaseChangeRecord): void {
  DatabaseStore.trigger(record);
  if (record.type !== 'persist' || record.objectClass !== 'Task') return;
  for (const task of record.objects) {
    if (!(task instanceof Task) || task.status !== Task.Status.Complete) continue;
    noteEndOfTask(task);
    try {
      if (task.error) task.onError(task.error);
      else task.onSuccess();
    } catch (error) {
      console.error('[browser-writer] task handler threw:', error);
    }
  }
}
