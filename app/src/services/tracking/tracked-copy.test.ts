import { createHash } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';
import type { DraftForSending } from '../../extensions/composer-extension';
import { Contact } from '../../flux/models/contact';
import { File } from '../../flux/models/file';
import { Message } from '../../flux/models/message';
import * as ExtensionRegistry from '../../registries/extension-registry';

let page: PageInProcess;
let tracking: typeof import('../tracking');

beforeAll(async () => {
  const core = { composing: { readReceipts: true } };
  page = await PageInProcess.open({ settings: { core, identity: { id: 'ann' } } });
  stubDocument();
  tracking = await import('../tracking');
});
beforeEach(() => ExtensionRegistry.Composer.clear());
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

const draftOf = (body: string | undefined) =>
  new Message({ draft: true, body })
    .directlyAttachMetadata('open-tracking', { open_count: 0 })
    .directlyAttachMetadata('link-tracking', { tracked: true });

/** Marks the text for each reader, and adds some more. */
const marking = (added = '') => ({
  name: 'marking',
  applyTransformsForSending({ draft, draftBodyRootNode, recipient }: DraftForSending) {
    draft.directlyAttachMetadata('open-tracking', { open_count: 0, tracking_token: 't' });
    draftBodyRootNode!.append(tracking.recipientQuery(recipient), added);
  },
});

it('makes a copy that anybody can be put into, and leaves the draft as it was', async () => {
  ExtensionRegistry.Composer.register(marking());
  const draft = draftOf('<p>Grüße</p>');
  const before = JSON.stringify(draft);
  const copy = await tracking.renderTrackedCopy(draft);
  const { template, placeholder, bodySha256 } = copy!.tracked!;
  expect(placeholder).toMatch(/^[A-Za-z0-9]{28}$/);
  expect(template).toBe(`<p>Grüße</p>?recipient=${placeholder}`);
  expect(bodySha256).toBe(createHash('sha256').update('<p>Grüße</p>').digest('hex'));
  // Links are not tracked for anybody.
  expect(copy!.metadata).toEqual({ 'open-tracking': { open_count: 0, tracking_token: 't' } });
  expect(JSON.stringify(draft)).toBe(before);
});

it('needs none without a mark, and makes none above 200 KB of UTF-8', async () => {
  expect(await tracking.renderTrackedCopy(draftOf('<p>Hello</p>'))).toEqual({ metadata: {} });

  const room = 200 * 1024 - `?recipient=${tracking.TRACKED_PLACEHOLDER}`.length;
  for (const [length, isMade] of [
    [room, true],
    [room + 1, false],
  ] as const) {
    ExtensionRegistry.Composer.clear();
    ExtensionRegistry.Composer.register(marking('ü' + 'a'.repeat(length - 2)));
    const copy = await tracking.renderTrackedCopy(draftOf(undefined));
    expect(copy !== null).toBe(isMade);
  }
});

it('makes none where all readers together would get more than 50 MB', async () => {
  ExtensionRegistry.Composer.register(marking());
  const draft = draftOf('<p>Minutes</p>');
  draft.files = [new File({ size: 20_000_000 })];
  const withReaders = (count: number) =>
    Object.assign(draft, {
      bcc: Array.from({ length: count }, (_, index) => new Contact({ email: `${index}@x.org` })),
    });
  expect(await tracking.renderTrackedCopy(withReaders(2))).not.toBeNull();
  expect(await tracking.renderTrackedCopy(withReaders(3))).toBeNull();
});

it('encodes addresses of any language', () => {
  const marker = decodeURIComponent(tracking.recipientQuery({ email: 'jürgen@example.org' }));
  expect(Buffer.from(marker.split('=').slice(1).join('='), 'base64').toString()).toBe(
    'jürgen@example.org',
  );
  const tokens = Array.from({ length: 50 }, () => tracking.newTrackingToken());
  expect(new Set(tokens).size).toBe(50);
  expect(tokens.every(token => /^[\w-]{22}$/.test(token))).toBe(true);
});
