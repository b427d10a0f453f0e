/*
 * Signs in to the web client in a WebKit browser and checks that each message's frame is exactly
 * as high as its content. The mail is delivered before the sign-in, so the conversation is in the
 * list when the test begins.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { letter } from './engine-bed';
import { ServiceBed } from './service-bed';
import { KEYS, WebKitBrowser } from './webkit-browser';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

/**
 * Paragraphs per message: a short one, a long one and a medium one.
 */
const LINES = [3, 30, 8];

const bed = new ServiceBed({ site: true });
let browser: WebKitBrowser;

beforeAll(async () => {
  for (const lines of LINES) {
    // The shared reference makes the three letters one conversation.
    const headers = ['References: <trees@example.org>', 'Content-Type: text/html'];
    const text = '<p>Beech and oak</p>'.repeat(lines);
    bed.mail.deliver(bed.ann.email, letter('Trees', { headers, text }));
  }
  browser = await WebKitBrowser.open();
  await browser.goTo(bed.site);
  await browser.click('button', 'Sign in with Kestova');
  await browser.click('input[type=email]');
  await browser.type(`${bed.ann.email}${KEYS.tab}${bed.ann.password}${KEYS.enter}`);
  await browser.click('button', 'Continue');
  await browser.find('.thread-list .list-item', 'Trees');
});
afterAll(() => browser?.close());

it('gives each message of a conversation as much room as it takes', async () => {
  await browser.click('.thread-list .list-item', 'Trees');
  const roomLeft = () =>
    browser.evaluate(() =>
      [...document.querySelectorAll<HTMLIFrameElement>('.message-iframe-container iframe')].map(
        ({ clientHeight, contentDocument }) =>
          clientHeight - contentDocument!.body.lastElementChild!.clientHeight,
      ),
    );
  // Expects [0, 0, 0], so a missing frame fails as surely as one of the wrong height.
  await expect.poll(roomLeft).toEqual(LINES.map(() => 0));
});
