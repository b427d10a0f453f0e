// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Message } from 'quenby-exports';
import { unsubscribeLinkIn } from './body-unsubscribe-link';
import { sentencePieces } from './sentence-pieces';
import {
  getUnsubscribeInfo,
  parseListUnsubscribeHeader,
  performOneClickUnsubscribe,
  performWebUnsubscribe,
} from './unsubscribe-service';

const { fetchFromAnywhere, isBrowser, openExternal } = vi.hoisted(() => ({
  fetchFromAnywhere: vi.fn(),
  isBrowser: vi.fn(() => false),
  openExternal: vi.fn(async () => {}),
}));
vi.mock('quenby-exports', async () => ({
  Platform: { fetchFromAnywhere, isBrowser, shellBridge: { openExternal } },
  ...(await import('../../../src/services/shown-part')),
  ...(await import('../../../src/services/quick-markup')),
  ...(await import('../../../src/services/unread-styles')),
}));

const PAGE = 'https://list.example/leave?a=b';
const MAIL = 'mailto:leave@list.example';
const POST = 'List-Unsubscribe=One-Click';

beforeEach(() => vi.clearAllMocks());
afterEach(() => isBrowser.mockReturnValue(false));

it.each([
  [`(By mail) < MAILTO:a@b.c >, <${PAGE}>`, ['MAILTO:a@b.c', PAGE]],
  [`${PAGE}, <ftp://list.example>, <leave>, <>`, []],
  [undefined, []],
  ['<'.repeat(100_000), []],
])('finds in the header %.40j the addresses %j', (header, uris) => {
  expect(parseListUnsubscribeHeader(header).map(({ uri }) => uri)).toEqual(uris);
});

let count = 0;
const messageWith = (fields: Partial<Message>) =>
  ({ id: `${count++}`, isFromMe: () => false, ...fields }) as Message;

it.each([
  [`<${MAIL}>, <${PAGE}>, <https://second.example>`, ` ${POST}\n`, 'one-click', PAGE],
  [`<${MAIL}>, <${PAGE}>`, null, 'mailto', MAIL],
  [`<${MAIL}>, <${PAGE}>`, POST.toLowerCase(), 'mailto', MAIL],
  [`<${MAIL}>`, POST, 'mailto', MAIL],
  ['<http://list.example/a>', POST, 'web', 'http://list.example/a'],
])('leaves %j with %j by %s', (listUnsubscribe, listUnsubscribePost, method, uri) => {
  const info = getUnsubscribeInfo(messageWith({ listUnsubscribe, listUnsubscribePost }));
  expect([info?.method, info?.option.uri]).toEqual([method, uri]);
});

it('writes to no server from a browser, and looks into the body when the header offers nothing', () => {
  isBrowser.mockReturnValue(true);
  const both = { listUnsubscribe: `<${PAGE}>, <${MAIL}>`, listUnsubscribePost: POST };
  expect(getUnsubscribeInfo(messageWith(both))?.method).toBe('mailto');

  const body = '<p>Manage your subscription <a href="https://a.example/x">here</a></p>';
  const option = { type: 'https', uri: 'https://a.example/x' };
  const info = getUnsubscribeInfo(messageWith({ listUnsubscribe: '<ftp://a>', body }));
  expect(info).toEqual({ option, method: 'body-link' });
  expect(getUnsubscribeInfo(messageWith({ body, plaintext: true }))).toBeNull();
  // Passed on by the person.
  expect(getUnsubscribeInfo(messageWith({ body, isFromMe: () => true }))).toBeNull();
  expect(getUnsubscribeInfo(messageWith({ body: '<a href="https://a.example">Hello</a>' }))).toBe(
    null,
  );
});

it.each([
  // The address counts more than the words, and the end of the message more than its beginning.
  ['<p><a href="/a">Unsubscribe</a></p><p><a href="/unsubscribe">Here</a></p>', '/unsubscribe'],
  ['<p><a href="/a">Opt-out</a></p><p><a href="/b">Opt  out</a></p>', '/a'],
  ['<p><a href="/a">Home</a>. To unsubscribe, click <a href="/b">here</a>. Bye.</p>', '/b'],
  ['<blockquote><p><a href="/unsubscribe">Unsubscribe</a></p></blockquote>', null],
  ['<p><a>Unsubscribe</a></p>', null],
  ['<p><!-- unsubscribe --><a href="/a">Home</a></p>', null],
  ['<p>Newsletter <a href="/a">ABMELDEN</a></p>', '/a'],
])('finds in %j the link %j', (html, link) => {
  expect(unsubscribeLinkIn(html)).toBe(link);
});

it('reads text that was made to take long', () => {
  const started = performance.now();
  expect(sentencePieces('a?'.repeat(200_000) + 'b')).toEqual([]);
  expect(performance.now() - started).toBeLessThan(2000);
});

it.each([
  ['A link', []],
  ['One. Two! three', ['One. Two! ', 'three']],
  ['a\nOne.\nb 1.5 c', ['a\n', 'One.\n', 'b 1.5 c']],
  ['The end.', ['The end.']],
])('cuts %j into %j', (text, pieces) => {
  expect(sentencePieces(text)).toEqual(pieces);
});

it('asks the list once, with what the mail names and nothing else', async () => {
  fetchFromAnywhere.mockResolvedValue(new Response('Bye'));
  expect(await performOneClickUnsubscribe(PAGE)).toEqual({ success: true });
  expect(fetchFromAnywhere.mock.calls).toEqual([
    [
      PAGE,
      {
        method: 'POST',
        headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
        body: POST,
        credentials: 'omit',
        redirect: 'error',
      },
    ],
  ]);
});

it.each([
  [
    () => Promise.resolve(new Response('', { status: 404, statusText: 'Not Found' })),
    'Server returned 404: Not Found',
  ],
  [
    () => Promise.reject(new Error('unexpected redirect')),
    'Server attempted redirect, which is not allowed for one-click unsubscribe',
  ],
  [() => Promise.reject(new Error('no route')), 'no route'],
  [() => Promise.reject(new Error()), 'Unknown error occurred'],
])('tells why a list was not left', async (answer, error) => {
  fetchFromAnywhere.mockImplementation(answer);
  expect(await performOneClickUnsubscribe(PAGE)).toEqual({ success: false, error });
});

it('opens nothing but web addresses', async () => {
  expect(await performOneClickUnsubscribe('http://list.example')).toMatchObject({ success: false });
  await expect(performWebUnsubscribe('mailto:a@b.c')).rejects.toThrow('Invalid URL');
  expect(fetchFromAnywhere).not.toHaveBeenCalled();
  expect(openExternal).not.toHaveBeenCalled();
});
