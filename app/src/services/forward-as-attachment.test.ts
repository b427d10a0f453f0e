import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DraftBed } from '../../../testing/draft-bed';
import type { SyncbackDraftTask } from '../flux/tasks/syncback-draft-task';

let bed: DraftBed;

beforeAll(async () => {
  bed = await DraftBed.open();
});
afterAll(() => bed.close());

it('tells nobody the private address when it came to an alias', async () => {
  const { forwardAsAttachment } = await import('./forward-as-attachment');
  const { filesBridge } = await import('../platform/files-bridge');
  const { Actions, Contact, DatabaseObjectRegistry } = bed.modules;
  const { GetMessageRFC2822Task } = await import('../flux/tasks/get-message-rfc2822-task');
  DatabaseObjectRegistry.register('GetMessageRFC2822Task', () => GetMessageRFC2822Task);
  const message = bed.received({ to: [new Contact({ email: 'lee@example.org' })] });
  const folder = `${await filesBridge.temporaryFolder()}/quenby-fwd-${message.id}`;
  await mkdir(folder);
  const source = 'Delivered-To: ann@example.org\nTo: lee@example.org\n\nAt noon?';
  await writeFile(`${folder}/Forwarded Message.eml`, source);
  const attached = new Promise<string>(resolve => {
    Actions.addAttachment.listen(({ filePath }) => resolve(filePath));
  });
  await forwardAsAttachment(message);
  expect(await readFile(await attached, 'utf8')).toBe('To: lee@example.org\n\nAt noon?');
  const saved = bed.tasksOf<SyncbackDraftTask>('SyncbackDraftTask').map(({ draft }) => draft.from);
  expect(saved).toMatchObject([[{ name: 'Ann Lee', email: 'lee@example.org' }]]);
});
