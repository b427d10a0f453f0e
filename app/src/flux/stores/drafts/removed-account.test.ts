import { afterAll, beforeAll, expect, it } from 'vitest';
import { DraftBed } from '../../../../../testing/draft-bed';
import { eventually } from '../../../../../testing/page-in-process';

let bed: DraftBed;

beforeAll(async () => {
  bed = await DraftBed.open();
});
afterAll(() => bed.close());

it('keeps what somebody writes while its account is removed', async () => {
  const { Contact, DraftStore, Message } = bed.modules;
  const from = [new Contact({ name: 'Ann', email: 'ann@example.org' })];
  const open = (headerMessageId: string, fields: object) =>
    DraftStore._createSession(
      headerMessageId,
      new Message({ headerMessageId, accountId: 'home', draft: true, from, ...fields }),
    );
  const written = open('written@example.org', { body: '<div>Saved a moment ago</div>' });
  open('begun@example.org', { pristine: true, body: '<div></div>' });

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
});
