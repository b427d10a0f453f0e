/**
 * Drafts as they were written in this browser. They stand until the hosted service has them, whatever it
 * says of older ones, and also when the page goes before that.
 */
import type { Statement } from '../../flux/models/database-rows';
import { Message } from '../../flux/models/message';
import { isScheduled, scheduleOf } from '../../flux/models/send-schedule';
import { digestOfText } from '../../flux/models/utils/late-text-id';
import type { ModelJSON } from '../../flux/models/utils/model-json';
import type { Delta } from '../../flux/models/engine-protocol';
import { DatabaseStore } from '../../flux/stores/database-store';
import type { DraftPlace } from '../../flux/stores/drafts/draft-storage';
import { browserDraftId } from '../../flux/stores/drafts/new-draft-id';
import { SendDraftTask } from '../../flux/tasks/send-draft-task';
import { SyncbackDraftTask } from '../../flux/tasks/syncback-draft-task';
import { Task } from '../../flux/tasks/task';
import type { BrowserDatabase } from '../browser-database';
import { notesBeginning, noteStatement, removeNote, SAVED_HERE } from './replica-notes';
import { writeInTurn } from './write-queue';

interface LocalSave extends DraftPlace {
  readonly id: string;
  readonly draft?: Message;
  knownTexts?: string[] | undefined;
}

interface UndeliveredDraft {
  /** None in this page yet for what an earlier one has left. */
  readonly lastSave?: LocalSave;
  /** It did not reach the service, and is to be repeated with the next connection. */
  readonly isLost?: boolean;
  /** What the last save in an earlier page was made of. The service may still have that. */
  readonly formerTexts?: readonly string[];
}

/** Drafts of which the service may not have the last save, by Message-ID. */
const undelivered = new Map<string, UndeliveredDraft>();
/**
 * The last saves of drafts, by Message-ID, until the service has told that they are done. It has them long before
 * that on a slow line, and whatever it says of the draft meanwhile is older.
 */
const untold = new Map<string, { readonly id: string; readonly draft: ModelJSON }>();
/** What the person writes in a draft, beside its files. All else is for the service to say. */
const WRITTEN = ['subject', 'from', 'to', 'cc', 'bcc', 'replyTo', 'body', 'pristine'];
/** Messages that the person has sent, while the service is being told of it. */
const departing = new Set<string>();
/** What has left since the page began: the message itself comes a moment later. */
const sent = new Set<string>();

const keyPrefix = (accountId: string) => `${SAVED_HERE}${accountId}.`;
const keyOf = ({ accountId, headerMessageId }: DraftPlace) =>
  keyPrefix(accountId) + headerMessageId;

export async function noteSave(webDb: BrowserDatabase, save: LocalSave): Promise<void> {
  const { sql, values } = noteOfSave(save);
  await writeInTurn(webDb, () => webDb.run(sql, values)).catch(() => {});
}

/**
 * Notes the save for this page, and gives the note that the replica is to have for the next one. The save also gets
 * what it was made of in earlier pages.
 */
export function noteOfSave(save: LocalSave): Statement {
  const { id, draft, headerMessageId } = save;
  const { formerTexts = [] } = undelivered.get(headerMessageId) ?? {};
  if (save.knownTexts) save.knownTexts = [...new Set([...formerTexts, ...save.knownTexts])];
  note(headerMessageId, { lastSave: save });
  // What it was made of: until the service has it, another device may write on in the draft. Its own text may
  // arrive there, and the page end before it is stored here: then it must not count as known either.
  const own = digestOfText(draft?.body ?? '');
  const madeOf = (save.knownTexts ?? []).filter(text => text !== own);
  return noteStatement(keyOf(save), [id, ...madeOf].join(' '));
}

/** @param draft as it is sent to the service now */
export function awaitWordOf({ id, headerMessageId }: LocalSave, draft: ModelJSON): void {
  untold.set(headerMessageId, { id, draft });
}

/** For an account that is read anew: nobody will tell of its former saves. */
export function awaitNoWord(accountId: string): void {
  for (const [headerMessageId, { draft }] of untold) {
    if (draft['aid'] === accountId) untold.delete(headerMessageId);
  }
}

function note(headerMessageId: string, news: UndeliveredDraft): void {
  undelivered.set(headerMessageId, { ...undelivered.get(headerMessageId), ...news });
}

/** Whether the service may lack what was written last. */
export function isUndelivered(headerMessageId: string | null): boolean {
  return headerMessageId !== null && undelivered.has(headerMessageId);
}

/**
 * Whether the service may lack anything that was written here, or has not heard yet that a draft is to be
 * sent. The notes in the replica say the same a moment later.
 */
export function hasUndelivered(): boolean {
  return undelivered.size > 0 || departing.size > 0;
}

/** Whether a message that leaves by itself, at once or later, has yet to reach the service, which sends it. */
export function hasUndeliveredMail(): boolean {
  if (departing.size > 0) return true;
  return [...undelivered.values()].some(
    ({ lastSave }) => lastSave?.draft && isScheduled(scheduleOf(lastSave.draft)),
  );
}

export function noteDeparture(headerMessageId: string, arrival: Promise<void>): void {
  departing.add(headerMessageId);
  const end = () => void departing.delete(headerMessageId);
  arrival.then(end, end);
}

/** An older save that came after it would take back what was written since. */
export function isLastSave({ headerMessageId, id }: LocalSave): boolean {
  return undelivered.get(headerMessageId)?.lastSave?.id === id;
}

export function noteFailure({ headerMessageId }: LocalSave): void {
  note(headerMessageId, { isLost: true });
}

export async function noteDelivery(webDb: BrowserDatabase, save: LocalSave): Promise<void> {
  if (isLastSave(save)) await forgetSaves(webDb, save);
}

/** For a draft that the service has now, or that the person no longer wants. */
export async function forgetSaves(webDb: BrowserDatabase, draft: DraftPlace): Promise<void> {
  if (!isSavedElsewhere(draft)) undelivered.delete(draft.headerMessageId);
  await removeNote(webDb, keyOf(draft));
}

const isLost = (headerMessageId: string) => undelivered.get(headerMessageId)?.isLost ?? false;

/** Whether the draft has moved on from the account, and the service may not have it in its new place. */
function isSavedElsewhere({ accountId, headerMessageId }: DraftPlace): boolean {
  const last = undelivered.get(headerMessageId)?.lastSave;
  return last !== undefined && last.accountId !== accountId;
}

/** The Message-IDs of drafts that have never reached the service as they are now. */
export async function undeliveredDrafts(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<readonly string[]> {
  return [...(await notedSaves(webDb, accountId)).keys()];
}

/** By Message-ID: the known texts of each draft's last save. Earlier versions have noted none. */
async function notedSaves(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<ReadonlyMap<string, string[]>> {
  const prefix = keyPrefix(accountId);
  const notes = await notesBeginning(webDb, prefix);
  return new Map(
    notes.map(({ key, value }) => [key.slice(prefix.length), value.split(' ').slice(1)]),
  );
}

/** What an earlier page has left: to be called before anything of the account is applied. */
export async function rememberUndelivered(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<void> {
  for (const [id, formerTexts] of await notedSaves(webDb, accountId)) {
    note(id, { isLost: true, formerTexts });
  }
}

/** Saves of drafts whose last one got lost on its way. To be queued at once. */
export async function savesToRepeat(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<readonly SyncbackDraftTask[]> {
  const noted = await notedSaves(webDb, accountId);
  // Others are on their way at this moment.
  const lost = [...noted.keys()].filter(isLost);
  if (lost.length === 0) return [];
  const lastSaveOf = (id: string) => undelivered.get(id)?.lastSave;
  const before = lost.map(lastSaveOf);
  const stored = (headerMessageId: string) =>
    DatabaseStore.findBy(Message, { accountId, headerMessageId, draft: true }).include(
      Message.attributes.body,
    );
  // In turn, since a draft is stored a moment after its note: too early, it would seem to be deleted.
  const drafts = await writeInTurn(webDb, () => Promise.all(lost.map(stored)));
  const saves: SyncbackDraftTask[] = [];
  for (const [index, headerMessageId] of lost.entries()) {
    // Saved anew meanwhile. This text would come after the newer one, and take its place.
    if (lastSaveOf(headerMessageId) !== before[index]) continue;
    const draft = drafts[index];
    const knownTexts = noted.get(headerMessageId)!;
    if (draft) saves.push(new SyncbackDraftTask({ draft, knownTexts }));
    else void forgetSaves(webDb, { accountId, headerMessageId });
  }
  return saves;
}

/**
 * The service's own lines, without drafts that are newer here. Somebody who deletes a draft elsewhere does
 * not know what has been written here since: it stays, and is delivered.
 */
export function withoutOlderDrafts(line: Delta): Delta {
  if (line.modelClass === 'Task') noteWord(line);
  if (undelivered.size + untold.size === 0 || line.modelClass !== 'Message') return line;
  const isOlder = ({ id, aid, hMsgId, draft }: ModelJSON) => {
    if (line.type !== 'unpersist') return draft === true && isLost(hMsgId as string);
    const isDeleted = draft === true && undelivered.has(hMsgId as string);
    const headerMessageId = String(id).replace(/^draft-/, '');
    return (
      isDeleted ||
      isLost(headerMessageId) ||
      isSavedElsewhere({ accountId: aid as string, headerMessageId })
    );
  };
  const newer = line.modelJSONs.filter(json => !isOlder(json));
  return { ...line, modelJSONs: line.type === 'persist' ? newer.map(asWrittenHere) : newer };
}

/** In its turn: what the service says of a draft after that is newer. */
function noteWord({ modelJSONs }: Delta): void {
  for (const { id, headerMessageId, status } of modelJSONs) {
    const isOver = status === Task.Status.Complete || status === Task.Status.Cancelled;
    if (isOver && untold.get(headerMessageId as string)?.id === id) {
      untold.delete(headerMessageId as string);
    }
  }
}

/**
 * Taken as it is, the answer to an earlier save would take words and recipients back from under the person's hands,
 * and who closes the draft then would delete it as one that nobody has touched.
 */
function asWrittenHere(json: ModelJSON): ModelJSON {
  const save = json['draft'] === true && untold.get(json['hMsgId'] as string);
  if (!save || save.draft['aid'] !== json['aid']) return json;
  const { draft } = save;
  const written = WRITTEN.filter(name => draft[name] !== undefined);
  const filesOf = ({ files = [] }: ModelJSON) => files as readonly ModelJSON[];
  return {
    ...json,
    ...Object.fromEntries(written.map(name => [name, draft[name]])),
    // Some come from another mailbox, and the service knows them as this one's by now.
    files: filesOf(draft).map(file => filesOf(json).find(({ id }) => id === file['id']) ?? file),
  };
}

/**
 * Another device has sent drafts as they were before, and the line makes sent messages of their rows. What was
 * written here goes on beside those until the service has it, which knows whether it has left.
 *
 * @returns the drafts, to be stored after the line
 */
export async function setDraftsAside(webDb: BrowserDatabase, line: Delta): Promise<ModelJSON[]> {
  if (undelivered.size === 0 || line.type !== 'persist' || line.modelClass !== 'Message') return [];
  const drafts: ModelJSON[] = [];
  for (const { id, draft, hMsgId } of line.modelJSONs) {
    if (draft || !isUndelivered(hMsgId as string)) continue;
    const sql = `SELECT data, value FROM Message LEFT JOIN MessageBody USING (id)
      WHERE Message.id = ? AND draft`;
    const [row] = await webDb.all(sql, [id as string]);
    if (!row) continue;
    const former = JSON.parse(row['data'] as string) as ModelJSON;
    drafts.push({ ...former, id: browserDraftId(hMsgId as string), body: row['value'] });
    // Left there, the draft's text would be taken for that of the message.
    await webDb.run('DELETE FROM MessageBody WHERE id = ?', [id as string]);
  }
  return drafts;
}

/**
 * The draft with the id under which it lies in the replica. Null when its message has been sent: a save
 * that comes late would show it as a draft again.
 */
export async function draftToStore(
  webDb: BrowserDatabase,
  draft: ModelJSON,
): Promise<ModelJSON | null> {
  // The plus keeps SQLite from looking through all messages of the account instead.
  const sql = 'SELECT id, draft FROM Message WHERE headerMessageId = ? AND +accountId = ?';
  const rows = await webDb.all(sql, [draft['hMsgId'], draft['aid']]);
  const known = rows.find(row => row['draft']);
  const hasLeft = sent.has(draft['hMsgId'] as string) || rows.some(row => !row['draft']);
  // A draft can also stand beside its message, for recipients whom that has not reached.
  if (hasLeft && (!known || rows.length === 1)) return null;
  return { ...draft, id: known?.['id'] ?? draft['id'] };
}

/** Learns what has left. */
export function noteEndOfTask(task: Task): void {
  if (task instanceof SendDraftTask && !task.error) sent.add(task.headerMessageId);
}
