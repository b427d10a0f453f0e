import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { letter } from '../../testing/engine-bed';
import { ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();
const post = async (body: object) =>
  bed.ask(`POST /mail/${await bed.mailboxOf(bed.ann)}/tasks`, { as: bed.ann, body });

it('performs a task once, also when its answer got lost or the service did', async () => {
  bed.mail.deliver('ann@example.org', letter('Lunch', { text: 'At noon?' }));
  const reader = await bed.stream(bed.ann);
  const { id, aid } = await reader.object('Message', ({ subject }) => subject === 'Lunch');

  await post({ type: 'need-bodies', ids: [id] });
  const withText = await reader.object('Message', ({ body }) => body !== undefined);
  expect(withText.body).toContain('At noon?');

  const task = { id: 'local-1', aid, threadIds: [], messageIds: [id], __cls: 'ChangeStarredTask' };
  const body = { type: 'queue-task', task: { ...task, status: 'local', starred: true } };
  for (let count = 0; count < 3; count++) expect((await post(body)).status).toBe(200);
  expect((await reader.endOf('local-1')).error).toBeUndefined();
  await post({ ...body, task: { ...body.task, id: 'local-2', starred: false } });
  await reader.endOf('local-2');
  const ends = reader.lines
    .filter(({ modelClass }) => modelClass === 'Task')
    .flatMap(({ modelJSONs }) => modelJSONs)
    .filter(({ status }) => status === 'complete');
  expect(ends.map(end => end.id)).toEqual(['local-1', 'local-2']);
  // The engine says nothing more of it, and would never rest while an answer is awaited.
  await post(body);
  const database = new Sqlite(join(bed.dataFolder, 'service.db'), { readonly: true });
  expect(database.prepare('SELECT taskId FROM AcceptedMessage').all()).toEqual([]);
  database.close();

  await post({ ...body, task: { ...body.task, id: 'local-3' } });
  await bed.stop('SIGKILL');
  await bed.start();
  const isStarred = async () => {
    const { lines } = await bed.snapshot(bed.ann);
    return lines
      .filter(({ modelClass }) => modelClass === 'Message')
      .flatMap(({ modelJSONs }) => modelJSONs)
      .some(message => message.id === id && message.starred);
  };
  await expect.poll(isStarred, { timeout: 20_000 }).toBe(true);
}, 60_000);

it('keeps a draft that two browsers write at as one, with its text', async () => {
  const reader = await bed.stream(bed.ann);
  const draft = clientDraft(await bed.mailboxOf(bed.ann));
  const name = `draft-${draft['hMsgId']}`;
  for (const subject of ['Lun', 'Lunch?']) {
    const fields = { headerMessageId: draft['hMsgId'], draft: { ...draft, id: name, subject } };
    await reader.endOf(await bed.queue(bed.ann, 'SyncbackDraftTask', fields));
  }
  const { id } = await reader.object('Message', ({ subject }) => subject === 'Lunch?');
  expect(await reader.line(({ type }) => type === 'unpersist')).toMatchObject({
    modelJSONs: [{ id: name, __cls: 'Message' }],
  });
  const { lines } = await bed.snapshot(bed.ann);
  const drafts = lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs)
    .filter(message => message.draft);
  expect(drafts).toMatchObject([{ id, subject: 'Lunch?', body: draft['body'] }]);

  await reader.endOf(await bed.queue(bed.ann, 'DestroyDraftTask', { messageIds: [name] }));
  await reader.line(
    ({ type, modelJSONs }) =>
      type === 'unpersist' && modelJSONs.some((gone: any) => gone.id === id),
  );
  reader.close();
});

it('gives no empty text for a draft from elsewhere that has not been fetched', async () => {
  const reader = await bed.stream(bed.ben);
  // Texts of old messages with files are only fetched when somebody asks.
  const headers = ['Date: Mon, 6 Jan 2020 10:00:00 +0000', 'MIME-Version: 1.0'];
  const type = 'Content-Type: multipart/mixed; boundary=x';
  const file = 'Content-Disposition: attachment; filename=menu.txt';
  const text = `--x\r\n\r\nFrom the train\r\n--x\r\n${file}\r\n\r\nmenu\r\n--x--`;
  const draft = letter('Begun elsewhere', { headers: [...headers, type], text });
  bed.mail.deliver(bed.ben.email, draft, 'Drafts', { flags: ['\\Draft'] });
  const isIt = ({ subject }: any) => subject === 'Begun elsewhere';
  expect(await reader.object('Message', isIt)).not.toHaveProperty('body');
  const { lines } = await bed.snapshot(bed.ben);
  const inSnapshot = lines
    .filter(({ modelClass }) => modelClass === 'Message')
    .flatMap(({ modelJSONs }) => modelJSONs)
    .find(isIt);
  expect(inSnapshot).not.toHaveProperty('body');

  const path = `POST /mail/${await bed.mailboxOf(bed.ben)}/tasks`;
  await bed.ask(path, { as: bed.ben, body: { type: 'need-bodies', ids: [inSnapshot.id] } });
  const whole = await reader.object('Message', message => isIt(message) && 'body' in message);
  expect(whole.body).toContain('From the train');
  reader.close();
});

it('tells the end of what it does not do', async () => {
  const reader = await bed.stream(bed.ann);
  const unknown = await bed.queue(bed.ann, 'SomethingElseTask', {});
  expect((await reader.endOf(unknown)).status).toBe('cancelled');
  await post({ type: 'cancel-task', taskId: 'local-early' });
  const fields = { id: 'local-early', threadIds: [], messageIds: [], unread: true };
  await bed.queue(bed.ann, 'ChangeUnreadTask', fields);
  expect((await reader.endOf('local-early')).status).toBe('cancelled');
  reader.close();
});

it.each([
  { type: 'queue-task', task: { id: 'local-9', __cls: 'ChangeUnreadTask' } },
  { type: 'queue-task', task: { id: 'local-9', aid: 'ben', __cls: 'ChangeUnreadTask' } },
  { type: 'queue-task', task: { id: 'local-9', __cls: 'GetMessageRFC2822Task', filepath: '/x' } },
  { type: 'need-bodies', ids: [1] },
  { type: 'quit' },
])('refuses %j', async message => {
  const aid = await bed.mailboxOf(bed.ann);
  const { task } = message;
  const isWriter = task?.__cls === 'GetMessageRFC2822Task';
  const body = isWriter ? { ...message, task: { ...task, aid } } : message;
  expect((await post(body)).status).toBe(400);
});
