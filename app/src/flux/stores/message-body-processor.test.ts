/*
 * Follows a message from its raw text to what is displayed: cut to a length, cleaned, changed by
 * extensions, cached by id and handed to subscribers. All tests share one processor and one page,
 * opened once for the file. Extensions and cache are emptied before each test, but subscriptions
 * are not, so a test that subscribes has to end them itself.
 */
import { JSDOM } from 'jsdom';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { SanitizeTransformer } from '../../services/sanitize-transformer';
import { shownPartOf } from '../../services/shown-part';
import type { Message as MessageModel } from '../models/message';
import type { ProcessedBody } from './message-body-processor';

let page: PageInProcess;
let mail: MailChanges;
let Message: typeof MessageModel;
let MessageBodyProcessor: (typeof import('./message-body-processor'))['MessageBodyProcessor'];
let MessageView: (typeof import('../../registries/extension-registry'))['MessageView'];

beforeAll(async () => {
  page = await PageInProcess.open();
  const { quenbyHost } = window;
  const { window: drawn } = new JSDOM();
  vi.stubGlobal('window', Object.assign(drawn, { quenbyHost }));
  vi.stubGlobal('DOMParser', drawn.DOMParser);
  // Loaded after the globals are replaced, because importing the processor already constructs it
  // and makes it listen to the database.
  ({ Message } = await import('../models/message'));
  ({ MessageBodyProcessor } = await import('./message-body-processor'));
  ({ MessageView } = await import('../../registries/extension-registry'));
  mail = await mailChangesIn(page);
});
beforeEach(() => {
  // Several tests use the id 'm', and the cache goes by id alone, so an earlier result would be
  // taken for theirs.
  MessageView.clear();
  MessageBodyProcessor.resetCache();
});
afterAll(async () => {
  mail.close();
  await page.close();
  await removePagePrograms();
});

const message = (id: string, body?: string, more = {}) => new Message({ id, body, ...more });

it('cleans HTML and leaves plain text alone', async () => {
  const html = '<p>a<script>b()</script></p>';
  expect(await MessageBodyProcessor.retrieve(message('html', html))).toEqual({
    body: '<p>a</p>',
    clipped: false,
  });
  const plain = message('plain', html, { plaintext: true });
  expect(await MessageBodyProcessor.retrieve(plain)).toEqual({ body: html, clipped: false });
  expect(await MessageBodyProcessor.retrieve(message('missing'))).toEqual({
    body: '',
    clipped: false,
  });
});

it.each([
  ['HTML', false, '&#769;'],
  ['plain text', true, '\u0301'],
])('stops no window with %s full of accents', async (id, plaintext, accent) => {
  const { body } = await MessageBodyProcessor.retrieve(
    message(id, `a${accent.repeat(40_000)}`, { plaintext }),
  );
  expect(body.replaceAll('<wbr>', '')).toBe(`a${'\u0301'.repeat(20)}`);
});

it('shows the beginning of a very long message, and all of it when asked', async () => {
  // 100,002 characters, of which the first 100,000 are shown. The full text is made without
  // touching the cache, so the clipped result is still there afterwards.
  const long = message('long', 'a '.repeat(50_001), { plaintext: true });
  const clipped = { body: 'a '.repeat(50_000), clipped: true };
  expect(await MessageBodyProcessor.retrieve(long)).toEqual(clipped);
  expect(await MessageBodyProcessor.processUnclipped(long)).toEqual({
    body: long.body,
    clipped: false,
  });
  expect(MessageBodyProcessor.retrieveCached(long)).toEqual(clipped);
});

// The last column is where the text is cut: 10,000 elements of 4 characters make 40,000, and
// 150,004 is 2 short of the whole third text.
it.each([
  ['lines', '\n'.repeat(10_001), true, 9999],
  ['elements', '<br>'.repeat(10_001), false, 40_000],
  ['letters', `<p>${'a  '.repeat(50_001)}`, false, 150_004],
])('shows a short message with too many %s up to there', async (id, body, plaintext, length) => {
  const shown = shownPartOf(message(id, body, { plaintext }));
  expect(shown).toBe(body.slice(0, length));
  expect((await MessageBodyProcessor.retrieve(message(id, body, { plaintext }))).clipped).toBe(
    true,
  );
});

it('lets one extension after the other change the body, except those that fail', async () => {
  const append = (text: string) => ({
    name: text,
    formatMessageBody({ message }: { message: MessageModel }) {
      message.body += text;
      // Thrown after the body was changed, to show that the change is lost too: '-a' becomes '-ab'
      // in a copy that is dropped, and c continues from '-a'.
      if (text === 'b') throw new Error('of an extension');
    },
  });
  for (const text of 'abc') MessageView.register(append(text));
  const shown = message('m', '-');
  expect((await MessageBodyProcessor.retrieve(shown)).body).toBe('-ac');
  expect(shown.body).toBe('-');
  expect(page.reported).toEqual([new Error('of an extension')]);
});

it('cleans a text once, however often its message changes', async () => {
  const clean = vi.spyOn(SanitizeTransformer, 'run');
  MessageView.register({
    name: 'state',
    formatMessageBody: ({ message: shown }: { message: MessageModel }) =>
      void (shown.body += shown.unread ? 'new' : 'read'),
  });
  const unread = message('m', '<p>a</p>', { unread: true });
  expect((await MessageBodyProcessor.retrieve(unread)).body).toBe('<p>a</p>new');
  // Comes without a body, so the cached text is used. As that is the same, the cleaned result is
  // used again and just the extensions run anew.
  await MessageBodyProcessor.updateCacheForMessage(message('m', undefined, { unread: false }));
  expect(MessageBodyProcessor.retrieveCached(unread)?.body).toBe('<p>a</p>read');
  expect(clean).toHaveBeenCalledOnce();
});

it('remembers the last 51 messages', async () => {
  const all = Array.from({ length: 52 }, (_, index) => message(`m${index}`, 'a'));
  // Asking for a cached message does not move it back in the queue. Adding m51 to the 51 kept ones
  // drops m0, the oldest; asking for m0 again makes it anew, and that drops m1.
  for (const each of all) {
    await MessageBodyProcessor.retrieve(each);
    await MessageBodyProcessor.retrieve(all[0]!);
  }
  const forgotten = all.filter(each => !MessageBodyProcessor.retrieveCached(each));
  expect(forgotten.map(({ id }) => id)).toEqual(['m1']);
});

it('tells subscribers when there is something else to show', async () => {
  const told: string[] = [];
  const tell = (name: string) => (result: ProcessedBody) => told.push(`${name} ${result.body}`);
  const subscribed = message('m', 'one');
  const ends = [
    MessageBodyProcessor.subscribe(subscribed, true, tell('a')),
    MessageBodyProcessor.subscribe(subscribed, false, tell('b')),
    MessageBodyProcessor.subscribe(subscribed, true, tell('gone')),
  ];
  ends.pop()!();
  expect(told).toEqual([]); // never before the caller is ready for it
  await eventually(() => expect(told).toEqual(['a one']));

  // The same text gives the same result, so nobody is told.
  await MessageBodyProcessor.updateCacheForMessage(message('m', 'one'));
  await MessageBodyProcessor.updateCacheForMessage(message('m', 'two'));
  await MessageBodyProcessor.updateCacheForMessage(message('unknown'));
  expect(told.splice(0)).toEqual(['a one', 'a two', 'b two']);

  const update = vi.spyOn(MessageBodyProcessor, 'updateCacheForMessage');
  // The last one only tells that somebody has read it.
  for (const body of ['three', 'four', 'five', undefined]) mail.persist(message('m', body));
  await eventually(() => expect(told.splice(0)).toEqual(['a five', 'b five']));
  expect(update).toHaveBeenCalledOnce();

  // Subscribers get a result again even if they asked for no first one. It is made from the
  // message they were last told of, not from the one they subscribed with.
  MessageBodyProcessor.resetCache();
  await eventually(() => expect(told.splice(0)).toEqual(['a five', 'b five']));
  for (const end of ends) end();
});

it('shows what was written last to a view that still has an older text', async () => {
  const before = message('sent', '<p>Dear Ben</p>');
  // Not awaited yet: the new text is in the cache as soon as this call returns, and the
  // subscription below finds it there by id.
  const update = MessageBodyProcessor.updateCacheForMessage(message('sent', '<p>Yes</p>'));
  const shown: string[] = [];
  const stop = MessageBodyProcessor.subscribe(before, true, ({ body }) => shown.push(body));
  await update;
  // Its state has changed, and not its text.
  await MessageBodyProcessor.updateCacheForMessage(message('sent'));
  await eventually(() => expect(shown.at(-1)).toBe('<p>Yes</p>'));
  stop();
  expect(shown).not.toContain('<p>Dear Ben</p>');
});

it('forgets what a removed message said: another one may get its id', async () => {
  const draft = message('sent elsewhere', 'as it was written here');
  mail.persist(draft);
  await MessageBodyProcessor.retrieve(draft);
  // Without the removal the cache would answer for the new message with the draft's text, as it
  // compares ids and not bodies.
  mail.unpersist(draft);
  const sent = message('sent elsewhere', 'as it was sent');
  expect((await MessageBodyProcessor.retrieve(sent)).body).toBe('as it was sent');
});
