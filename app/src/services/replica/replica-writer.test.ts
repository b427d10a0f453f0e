import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { replicaIn } from '../../../../testing/replica-in-process';
import type { Delta } from '../../flux/models/engine-protocol';
import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import type { BrowserDatabase } from '../browser-database';

let page: PageInProcess;
let database: ModelDatabase;
let replica: BrowserDatabase;
let writer: typeof import('./replica-writer');
let drafts: typeof import('./local-drafts');
let sweep: typeof import('./snapshot-sweep');
let search: typeof import('./replica-search');
const told: string[] = [];

beforeAll(async () => {
  page = await PageInProcess.open();
  database = new ModelDatabase(page.folder);
  replica = replicaIn(database);
  const { DatabaseStore } = await import('../../flux/stores/database-store');
  const { SendDraftTask } = await import('../../flux/tasks/send-draft-task');
  DatabaseObjectRegistry.register('SendDraftTask', () => SendDraftTask);
  DatabaseStore.listen(({ type, objectClass, objects }) =>
    told.push(`${type} ${objectClass} ${objects.map(({ id }) => id).join()}`),
  );
  writer = await import('./replica-writer');
  drafts = await import('./local-drafts');
  sweep = await import('./snapshot-sweep');
  search = await import('./replica-search');
});
afterAll(async () => {
  database.close();
  await page.close();
  await removePagePrograms();
});
beforeEach(() => {
  const tables = ['Folder', 'Thread', 'Message', 'MessageBody', 'Contact', 'Event'];
  for (const table of [...tables, 'ThreadSearch', 'EngineSearchRow']) {
    database.sqlite.exec(`DELETE FROM ${table}`);
  }
  told.length = 0;
});

const inbox = { id: 'inbox', aid: 'a', role: 'inbox', path: 'INBOX', __cls: 'Folder' };
const trash = { ...inbox, id: 'trash', role: 'trash', path: 'Trash' };
const ann = { name: 'Ann Lee', email: 'ann@example.org', __cls: 'Contact' };

const thread = (id: string, folder = inbox) => ({
  ...{ id, aid: 'a', __cls: 'Thread', subject: 'Harbour', folders: [folder], labels: [] },
  ...{ participants: [ann], unread: true, lmrt: 1000, inAllMail: true },
});
const message = (id: string, threadId: string, more: object = {}) => ({
  ...{ id, aid: 'a', __cls: 'Message', threadId, hMsgId: `${id}@example.org`, subject: 'Harbour' },
  ...{ from: [ann], to: [], cc: [], bcc: [], date: 1000, snippet: 'The lighthouse', draft: false },
  ...more,
});
const line = (type: Delta['type'], modelClass: string, ...modelJSONs: object[]): Delta => ({
  ...{ type, modelClass, modelJSONs: modelJSONs as Delta['modelJSONs'] },
});
const apply = (...lines: Delta[]) => writer.applyDrovanDeltas(replica, lines);
const rows = (sql: string, ...values: unknown[]) =>
  database.sqlite
    .prepare(sql)
    .pluck()
    .all(...values);
const found = (words: string) =>
  rows('SELECT content_id FROM ThreadSearch WHERE ThreadSearch MATCH ?', words);

it('stores all lines or none, and tells of them afterwards', async () => {
  await apply(
    line('persist', 'Thread', thread('t')),
    line('persist', 'Message', message('m', 't')),
  );
  expect(told).toEqual(['persist Thread t', 'persist Message m']);
  const unreadable = { ...line('persist', 'Thread', thread('u')), modelJSONs: [thread('u'), null] };
  await expect(
    apply(line('unpersist', 'Thread', { id: 't' }), unreadable as never),
  ).rejects.toThrow();
  expect(rows('SELECT id FROM Thread')).toEqual(['t']);
  expect(told).toHaveLength(2);
  // The next in turn does not find a transaction that nobody has ended.
  await apply(line('unpersist', 'Thread', { id: 't' }));
  expect(rows('SELECT id FROM Thread')).toEqual([]);
});

it('finds a conversation by all that is known of it, and where it lies now', async () => {
  await apply(
    line('persist', 'Thread', thread('t')),
    line('persist', 'Message', message('m', 't')),
  );
  expect(found('lighthouse AND from_ : ann AND categories : inbox')).toEqual(['t']);
  const read = message('m', 't', { body: '<p>The lighthouse is closed <b>today</b></p>' });
  for (let time = 0; time < 3; time++) await apply(line('persist', 'Message', read));
  expect(rows('SELECT body FROM ThreadSearch')).toEqual(['The lighthouse is closed today']);
  await apply(line('persist', 'Thread', thread('t', trash)));
  expect([found('categories : inbox'), found('categories : trash AND closed')]).toEqual([
    [],
    ['t'],
  ]);
  await apply(line('unpersist', 'Thread', { id: 't' }));
  expect([found('lighthouse'), rows('SELECT * FROM EngineSearchRow')]).toEqual([[], []]);
});

it('makes findable what a snapshot has stored, and what it has changed', async () => {
  const lines = [
    line('persist', 'Thread', thread('t'), thread('u')),
    line('persist', 'Message', message('m', 't'), message('n', 'u', { snippet: 'Pilot boats' })),
    line('persist', 'Contact', { ...ann, id: 'ann', aid: 'a' }),
    line('persist', 'Event', {
      ...{ id: 'e', aid: 'a', __cls: 'Event' },
      ics: 'BEGIN:VCALENDAR\r\nBEGIN:VEVENT\r\nUID:e\r\nDTSTART:20260101T100000Z\r\nSUMMARY:Regatta\r\nEND:VEVENT\r\nEND:VCALENDAR',
    }),
  ];
  await writer.applyDrovanDeltas(replica, lines, { deferSearchIndex: true });
  expect(found('boats')).toEqual([]);
  await search.rebuildSearchIndex(replica, 'a');
  await search.rebuildSearchIndex(replica, 'a');
  expect([found('boats'), found('lighthouse')]).toEqual([['u'], ['t']]);
  expect(rows("SELECT content_id FROM ContactSearch WHERE ContactSearch MATCH 'lee'")).toEqual([
    'ann',
  ]);
  expect(rows("SELECT content_id FROM EventSearch WHERE EventSearch MATCH 'regatta'")).toEqual([
    'e',
  ]);
  const moved = line('persist', 'Thread', thread('u', trash));
  await writer.applyDrovanDeltas(replica, [moved], { deferSearchIndex: true });
  await replica.batch([search.outdateStatement('a')]);
  await search.rebuildSearchIndex(replica, 'a');
  expect(found('categories : trash')).toEqual(['u']);
});

it('drops what a snapshot no longer has, but no draft that never left this browser', async () => {
  const draft = message('draft-new@example.org', 't', { draft: true, hMsgId: 'new@example.org' });
  await apply(
    line('persist', 'Thread', thread('t'), thread('gone')),
    line('persist', 'Message', message('m', 't'), message('old', 'gone'), draft),
    line('persist', 'Contact', { ...ann, id: 'ann', aid: 'a' }),
  );
  await drafts.noteSave(replica, {
    ...{ id: 'save', accountId: 'a', headerMessageId: 'new@example.org' },
  });
  await sweep.beginSweep(replica, 'a');
  const lines = [
    line('persist', 'Thread', thread('t')),
    line('persist', 'Message', message('m', 't')),
  ];
  const alongside = sweep.deliveryStatements('a', lines);
  await writer.applyDrovanDeltas(replica, lines, { deferSearchIndex: true, alongside });
  await apply(line('persist', 'Thread', thread('meanwhile')));
  expect(await sweep.sweepAccountAfterSnapshot(replica, 'a')).toBe(3);
  expect(rows('SELECT id FROM Thread ORDER BY id')).toEqual(['meanwhile', 't']);
  expect(rows('SELECT id FROM Message ORDER BY id')).toEqual(['draft-new@example.org', 'm']);
});

it('forgets a mailbox that the person no longer has, and begins it anew if it comes back', async () => {
  const { writeNote, readNote } = await import('./replica-notes');
  const { removeFormerAccounts } = await import('./former-accounts');
  const many = Array.from({ length: 300 }, (_, index) => ({ ...thread(`b${index}`), aid: 'b' }));
  await apply(
    line('persist', 'Folder', inbox, { ...inbox, id: 'other', aid: 'b' }),
    line('persist', 'Thread', thread('t'), ...many),
    line('persist', 'Message', message('m', 't'), { ...message('n', 'b1'), aid: 'b' }),
    line('persist', 'Contact', { ...ann, id: 'ann', aid: 'b' }),
    line('persist', 'Task', { id: 'task', aid: 'b', __cls: 'Task', status: 'local' }),
  );
  for (const accountId of ['a', 'b']) await writeNote(replica, `cursor.${accountId}`, '7');
  await removeFormerAccounts(replica, ['a']);
  for (const [table, id] of [
    ['Folder', 'inbox'],
    ['Thread', 't'],
    ['Message', 'm'],
  ] as const) {
    expect(rows(`SELECT id FROM ${table}`)).toEqual([id]);
  }
  expect(rows('SELECT id FROM Contact UNION SELECT id FROM Task')).toEqual([]);
  expect(found('lighthouse')).toEqual(['t']);
  expect([await readNote(replica, 'cursor.a'), await readNote(replica, 'cursor.b')]).toEqual([
    '7',
    null,
  ]);
});

it('takes a snapshot that lacks most of a mailbox for a broken one', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const all = Array.from({ length: 150 }, (_, index) => thread(`t${index}`));
  await apply(line('persist', 'Thread', ...all));
  const sweepAfter = async (delivered: number) => {
    await sweep.beginSweep(replica, 'a');
    const kept = line('persist', 'Thread', ...all.slice(0, delivered));
    for (const { sql, values } of sweep.deliveryStatements('a', [kept])) {
      await replica.run(sql, values);
    }
    return sweep.sweepAccountAfterSnapshot(replica, 'a');
  };
  expect(await sweepAfter(49)).toBe(0);
  expect(warn).toHaveBeenCalledOnce();
  expect(await sweepAfter(50)).toBe(100);
  warn.mockRestore();
});

it('keeps what was written here against older news, until it is delivered', async () => {
  const draft = (text: string, id = 'draft-d@example.org') =>
    message(id, '', { draft: true, hMsgId: 'd@example.org', body: text, subject: text });
  const subjects = () => rows("SELECT json_extract(data, '$.subject') FROM Message");
  const save = { id: 'save', accountId: 'a', headerMessageId: 'd@example.org' };
  const echo = [
    line('persist', 'Message', draft('first', 'engine')),
    line('unpersist', 'Message', { id: 'draft-d@example.org' }),
  ];
  await writer.applyDraft(replica, draft('first'));
  await apply(...echo);
  // The session still knows the draft by its own id.
  await writer.applyDraft(replica, draft('second'));
  expect(rows('SELECT id FROM Message')).toEqual(['engine']);
  await drafts.noteSave(replica, save);
  drafts.noteFailure(save);
  await apply(...echo);
  expect(subjects()).toEqual(['second']);
  await drafts.noteDelivery(replica, save);
  await apply(line('persist', 'Message', draft('third', 'engine')));
  expect(subjects()).toEqual(['third']);
});

it('takes nothing back that was saved here while the service still answers to an earlier save', async () => {
  const draft = (subject: string, more: object = {}) =>
    message('engine', '', {
      draft: true,
      hMsgId: 'g@example.org',
      body: subject,
      subject,
      ...more,
    });
  const end = (id: string) =>
    line('persist', 'Task', { id, headerMessageId: 'g@example.org', status: 'complete' });
  const own = draft('Lunch', { to: [ann], pristine: false, files: [{ id: 'menu' }] });
  const stored = () =>
    rows('SELECT data FROM Message').map(data => JSON.parse(String(data)) as Record<string, any>);
  await writer.applyDraft(replica, own);
  drafts.awaitWordOf({ id: 'second', accountId: 'a', headerMessageId: 'g@example.org' }, own);
  const first = line('persist', 'Message', draft('', { pristine: true, files: [], date: 2000 }));
  await apply(first, end('first'));
  const { subject, to, pristine, files } = own as Record<string, unknown>;
  expect(stored()).toMatchObject([{ subject, to, pristine, files, date: 2000 }]);
  // What another device has changed since comes in the same moment.
  await apply(
    line('persist', 'Message', own),
    end('second'),
    line('persist', 'Message', draft('Tea')),
  );
  expect(stored()).toMatchObject([{ subject: 'Tea', to: [] }]);
});

it('keeps a draft that was deleted elsewhere while it was changed here', async () => {
  const draft = message('engine', '', { draft: true, hMsgId: 'e@example.org', body: 'new' });
  const { id, aid, hMsgId } = { ...draft, aid: 'a' };
  const deletion = line('unpersist', 'Message', { id, aid, hMsgId, draft: true, __cls: 'Message' });
  const save = { id: 'save', accountId: 'a', headerMessageId: 'e@example.org' };
  await writer.applyDraft(replica, draft);
  await drafts.noteSave(replica, save);
  await apply(deletion);
  // Only now it turns out that the save got lost.
  drafts.noteFailure(save);
  await apply(deletion);
  expect(rows('SELECT id FROM Message')).toEqual(['engine']);
  await drafts.noteDelivery(replica, save);
  await apply(deletion);
  expect(rows('SELECT id FROM Message')).toEqual([]);
});

it('keeps what was written here in a draft that another device has sent as it was', async () => {
  const sent = message('engine', '', { hMsgId: 'f@example.org' });
  const draft = { ...sent, draft: true, body: 'At noon' };
  const save = { id: 'save', accountId: 'a', headerMessageId: 'f@example.org' };
  const written = () => rows('SELECT value FROM MessageBody JOIN Message USING (id) WHERE draft');
  await apply(line('persist', 'Message', draft));
  await writer.applyDraft(replica, { ...draft, body: 'At noon, with Ben' });
  await drafts.noteSave(replica, save);
  drafts.noteFailure(save);
  for (let time = 0; time < 2; time++) await apply(line('persist', 'Message', sent));
  expect(written()).toEqual(['At noon, with Ben']);
  // The message itself does not say it.
  expect(rows('SELECT value FROM MessageBody')).toHaveLength(1);
  await writer.applyDraft(replica, { ...draft, body: 'At noon, with Ben and Eve' });
  const [saved] = await drafts.savesToRepeat(replica, 'a');
  expect(saved?.draft.body).toBe('At noon, with Ben and Eve');
  await writer.dropSetAside(replica, save);
  expect(written()).toHaveLength(1);
  await drafts.noteDelivery(replica, save);
  await writer.dropSetAside(replica, save);
  expect(rows('SELECT id FROM Message')).toEqual(['engine']);
});

it('shows no draft whose message has been sent', async () => {
  const draft = message('d', '', { draft: true, hMsgId: 'd@example.org' });
  await writer.applyDraft(replica, draft);
  vi.stubGlobal('AppEnv', { ...AppEnv, config: { get: () => false } });
  const task = { id: 'send', aid: 'a', __cls: 'SendDraftTask', status: 'complete', draft };
  await apply(line('unpersist', 'Message', { id: 'd' }), line('persist', 'Task', task));
  await writer.applyDraft(replica, draft);
  expect(rows('SELECT id FROM Message')).toEqual([]);
});
