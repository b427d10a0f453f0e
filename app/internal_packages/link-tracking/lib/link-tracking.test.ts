// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { Message } from '../../../src/flux/models/message';
import { LinkTrackingComposerExtension } from './link-tracking-composer-extension';
import { LinkTrackingMessageExtension } from './link-tracking-message-extension';
import { linkTrackingOf } from './link-tracking-metadata';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/extensions/composer-extension')),
  ...(await import('../../../src/extensions/message-view-extension')),
  ...(await import('../../../src/regexp-utils')),
  Platform: { isBrowser: () => false },
  Tracking: {
    ...(await import('../../../src/services/tracking/tracking-addresses')),
    LINK_TRACKING_ID: 'link-tracking',
    trackingAvailable: () => true,
    trackingOrigin: () => 'https://link.example',
  },
}));
vi.mock('quenby-component-kit', () => ({}));
vi.mock('../../../src/flux/quenby-api-request', () => ({}));

const tracked = () =>
  new Message({ draft: true, headerMessageId: 'h@x' }).directlyAttachMetadata('link-tracking', {
    tracked: true,
  });

function sent(draft: Message, body: string, email: string): string {
  const draftBodyRootNode = document.createElement('root');
  draftBodyRootNode.innerHTML = body;
  const recipient = { email } as never;
  LinkTrackingComposerExtension.applyTransformsForSending({ draft, draftBodyRootNode, recipient });
  return draftBodyRootNode.innerHTML;
}

it('leads only the web links of the new text past the service', () => {
  const body = (first: string, second: string) =>
    '<a href="www.plain.example">a</a>' +
    `<a style="color: red" href="${first}">b</a>` +
    '<a hre="http://typo.example">c</a><div href="word">http://text.example</div>' +
    `<a href="mailto:ben@example.org">d</a><a href="tel:123">e</a><a href="${second}">f</a>` +
    '<blockquote><a href="http://old.example">g</a></blockquote>' +
    '<div class="gmail_quote"><p><a href="http://older.example">h</a></p></div>';
  const urls = ['http://apple.example/?a=1', 'HTTPS://pear.example'] as const;
  const draft = tracked();
  const copies = ['ben@example.org', 'eva@example.org'].map(to => sent(draft, body(...urls), to));

  const { tracking_token: token, links, ...others } = linkTrackingOf(draft)!;
  expect(token).toMatch(/^[\w-]{22}$/);
  expect(others).toEqual({ tracked: true, uid: 'h@x' });
  const addresses = [0, 1].map(index => `https://link.example/link/${token}/${index}`);
  expect(links).toEqual(
    urls.map((url, index) => ({
      ...{ url, redirect_url: addresses[index], click_count: 0, click_data: [] },
    })),
  );
  expect(copies).toEqual(
    ['YmVuQGV4YW1wbGUub3Jn', 'ZXZhQGV4YW1wbGUub3Jn'].map(marker =>
      body(`${addresses[0]}?recipient=${marker}`, `${addresses[1]}?recipient=${marker}`),
    ),
  );
});

it('shows behind each link of a sent message whether it was followed', () => {
  const link = (url: string, click_count: number, index: number) => ({
    ...{ url, click_count, click_data: [], redirect_url: `https://link.example/link/t/${index}` },
  });
  const links = [link('http://a.example', 0, 0), link('http://b.example', 1, 1)];
  const message = new Message().directlyAttachMetadata('link-tracking', {
    links: [...links, link('http://c.example', 2, 2), link('http://a.example', 3, 3)],
  });
  const frame = document.implementation.createHTMLDocument();
  frame.body.innerHTML =
    '<a href="http://a.example">a</a><a href="http://b.example">b</a><a href="https://link.example/link/t/2">c</a><a href="http://d.example">d</a>' +
    '<a href="http://a.example">a</a>';
  LinkTrackingMessageExtension.renderedMessageBodyIntoDocument({
    ...{ document: frame, message, iframe: document.createElement('iframe') },
  });
  expect([...frame.querySelectorAll('a')].map(({ href }) => href)).toEqual(
    ['a', 'b', 'c', 'd', 'a'].map(name => `http://${name}.example/`),
  );
  expect([...frame.querySelectorAll('a + img')].map(dot => (dot as HTMLElement).title)).toEqual([
    'This link has not been clicked (http://a.example)',
    '1 click (http://b.example)',
    '2 clicks (http://c.example)',
    '3 clicks (http://a.example)',
  ]);
});
