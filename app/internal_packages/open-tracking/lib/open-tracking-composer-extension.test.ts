// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { Message } from '../../../src/flux/models/message';
import { OpenTrackingComposerExtension } from './open-tracking-composer-extension';

const { state } = vi.hoisted(() => ({ state: { isAvailable: true } }));
vi.mock('quenby-exports', async () => {
  const addresses = await import('../../../src/services/tracking/tracking-addresses');
  return {
    ...(await import('../../../src/extensions/composer-extension')),
    Tracking: {
      ...addresses,
      OPEN_TRACKING_ID: 'open-tracking',
      trackingAvailable: () => state.isAvailable,
      trackingOrigin: () => 'https://link.example',
    },
  };
});
vi.mock('../../../src/flux/quenby-api-request', () => ({}));

const draftWith = (fields: object = {}) =>
  new Message({ draft: true, headerMessageId: 'h@x', ...fields });
const tracked = (fields?: object) =>
  draftWith(fields).directlyAttachMetadata('open-tracking', { open_count: 0, open_data: [] });

function sent(draft: Message, body: string, email?: string): string {
  const root = document.createElement('root');
  root.innerHTML = body;
  const recipient = email ? ({ email } as never) : undefined;
  OpenTrackingComposerExtension.applyTransformsForSending({
    draft,
    draftBodyRootNode: root,
    recipient,
  });
  return root.innerHTML;
}

beforeEach(() => void (state.isAvailable = true));

it.each([
  ['before the quote', '<p>Hi</p>#<blockquote>Old</blockquote>'],
  ['before a quote deep in the text', '<div>Hi#<div class="gmail_quote">Old</div></div>'],
  ['at the end', '<p>Hi</p>#'],
])('puts one picture %s, for all recipients by the same name', (_, marked) => {
  const draft = tracked();
  const body = marked.replace('#', '');
  const copies = ['ben@example.org', 'eva@example.org'].map(email => sent(draft, body, email));
  const { tracking_token: token, ...others } = draft.metadataForPluginId('open-tracking')!;
  expect(others).toEqual({ open_count: 0, open_data: [], uid: 'h@x' });
  expect(copies).toEqual(
    ['YmVuQGV4YW1wbGUub3Jn', 'ZXZhQGV4YW1wbGUub3Jn'].map(marker => {
      const source = `https://link.example/o/${token}.png?recipient=${marker}`;
      return marked.replace('#', `<img alt="" src="${source}">`);
    }),
  );
});

it.each([
  ['that nobody asked to track', () => draftWith()],
  ['in plain text', () => tracked({ plaintext: true })],
  ['of somebody who may not', () => ((state.isAvailable = false), tracked())],
])('leaves a message alone %s', (_, make) => {
  const draft = make();
  const before = JSON.stringify(draft);
  expect(OpenTrackingComposerExtension.needsPerRecipientBodies(draft)).toBe(false);
  expect(sent(draft, '<p>Hi</p>', 'ben@example.org')).toBe('<p>Hi</p>');
  expect(JSON.stringify(draft)).toBe(before);
});
