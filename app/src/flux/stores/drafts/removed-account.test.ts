import { afterAll, beforeAll, expect, it } from 'vitest';
import { DraftBed } from '../../../../../testing/draft-bed';
import { eventually } from '../../../../../testing/page-in-process';
import type { SyncbackDraftTask } from '../../tasks/syncback-draft-task';

let bed: DraftBed;

beforeAll(async () => {
  bed = await DraftBed.open();
});
afterAll(() => bed.close());

it('keeps what somebody writes while its account is removed', async () => {
  const { Contact, DraftStore, Message } = bed.modules;
  const from = [new Contact({ name: 'Ann', email: 'ann@example.org' })];
  const open = (headerMessageId: string, fields: object) => {
    const draft = new Message({ headerMessageId, accountId: 'home', draft: true, from, ...fields });
    draft.directlyAttachMetadata('send-later', { expiration: new Date(4e12) });
    return DraftStore._createSession(headerMessageId, draft);
  };
  const written = open('written@example.org', { body: '<div>Saved a moment ago</div>' });
  const begun = open('begun@example.org', { pristine: true, body: '<div></div>' });
  // As their composers do. The window of the third is closed.
  for (const session of [written, begun]) session.listen(() => undefined);
  open('closed@example.org', { body: '<div>For nobody else</div>' });

  const { config } = AppEnv;
  const others = config.get('accounts').filter(({ id }: { id: string }) => id !== 'home');
  config.set('accounts', others);
  config.set('accountsVersion', (config.get('accountsVersion') ?? 0) + 1);
  await eventually(() => expect(bed.tasks).toHaveLength(1));
  expect(bed.tasks).toMatchObject([
    { accountId: 'work', draft: { body: '<div>Saved a moment ago</div>' } },
  ]);
  // It must not leave from there unasked.
  expect(written.hasSendableFromAddress()).toBe(false);
  const [{ draft }] = bed.tasksOf<InstanceType<typeof SyncbackDraftTask>>('SyncbackDraftTask');
  expect(draft.metadataForPluginId('send-later')?.expiration ?? null).toBeNull();
});
