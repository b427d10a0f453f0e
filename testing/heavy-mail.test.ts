import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 240_000 });

/** On a busy computer; without that none takes half a second. */
const LONGEST_STOP_MS = 3000;

const LENGTH = 400_000;
const fill = (text: string) => text.repeat(LENGTH / text.length);

const part = (headers: string, text: string) => `--part\r\n${headers}\r\n\r\n${text}\r\n`;
const parts = (count: number, partOf: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => partOf(index)).join('');

/** What stands in the body, by what the message is made of. Some of it once took more than a minute. */
const HTML = {
  'style sheets without an end': fill('<style '),
  'links without an end': fill('<link '),
  'attributes without a value': `<p>src=${fill(' ')}</p>`,
  'blanks in a quotation': `<blockquote>${fill(' ')}x</blockquote>`,
  'elements in elements': fill('<div>'),
  'bold, slanted and underlined text': fill('<b><i><u>'),
  'line breaks': `${fill('<br>')}x`,
  'style sheets': fill('<style>p{}</style>'),
};

const PICTURES = 3000;
const FILES = 9000;

const messages: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    Object.entries(HTML).map(([name, html]) => [
      name,
      letter(`Made of ${name}`, {
        headers: ['Content-Type: text/html; charset=utf-8'],
        text: `<p>The beginning</p>${html}`,
      }),
    ]),
  ),
  'empty lines': letter('Made of empty lines', { text: `The beginning${fill('\n')}x` }),
  'quoted lines': letter('Made of quoted lines', { text: `The beginning\n${fill('> 1\n')}` }),
  pictures: letter('Made of pictures', {
    headers: ['MIME-Version: 1.0', 'Content-Type: multipart/related; boundary=part'],
    text: [
      part(
        'Content-Type: text/html',
        `<p>The beginning</p>${parts(PICTURES, index => `<img src="cid:${index}">`)}`,
      ),
      parts(PICTURES, index => part(`Content-Type: image/gif\r\nContent-ID: <${index}>`, 'GIF')),
      '--part--',
    ].join(''),
  }),
  attachments: letter('Made of attachments', {
    headers: ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=part'],
    text: [
      part('Content-Type: text/plain', 'The beginning'),
      parts(FILES, index => part(`Content-Type: application/x; name=${index}.x`, 'x')),
      '--part--',
    ].join(''),
  }),
};

let running: ClientWithMail;
let page: Page;

beforeAll(async () => {
  running = await startClientWithMail({
    fill(server, email) {
      for (const message of Object.values(messages)) server.deliver(email, message);
    },
  });
  page = running.page;
  await page.evaluate(() => {
    new PerformanceObserver(list => {
      const stops = list.getEntries().map(({ duration }) => duration);
      (window as any).longestStop = Math.max((window as any).longestStop, ...stops);
    }).observe({ type: 'longtask' });
  });
});
afterAll(() => running?.stop());

it.each(Object.keys(messages))('goes on while a message made of %s is opened', async name => {
  await page.evaluate(() => {
    AppEnv.commands.dispatch('core:pop-sheet');
    (window as any).longestStop = 0;
  });
  await page.getByText(`Made of ${name}`, { exact: true }).first().click({ timeout: 60_000 });
  const message = page.frameLocator('.message-iframe-container iframe');
  await message.getByText('The beginning').first().waitFor();
  await page.waitForTimeout(500);
  expect(await page.evaluate(() => (window as any).longestStop)).toBeLessThan(LONGEST_STOP_MS);
});

it('shows the rest of such a message, and of its attachments, when somebody asks for it', async () => {
  const files = page.locator('.file-attachment-item');
  expect(await files.count()).toBe(100);
  await page.getByRole('button', { name: 'Show All' }).click();
  await expect.poll(() => files.count()).toBe(FILES);
});
