import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { FrameLocator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import { attacks } from './hostile-markup';

vi.setConfig({ testTimeout: 60_000 });

/** Whoever sent the mail would like to hear of its reader here. */
const requests: string[] = [];
const stranger = createServer((request, response) => {
  requests.push(request.url!);
  response.end('<title>Gotcha</title><script>top.caught = "page"</script>');
});

let running: ClientWithMail;
let page: Page;
let folder: string;

/** A cancellation in the name of the organizer, which would like to load and run things as well. */
const cancellation = (away: string) =>
  [
    ...['--part', 'Content-Type: text/plain', '', 'The end of the message', '--part'],
    ...['Content-Type: text/calendar; name=cancel.ics', '', 'BEGIN:VCALENDAR', 'VERSION:2.0'],
    ...['METHOD:CANCEL', 'BEGIN:VEVENT', 'UID:1', 'DTSTART:20260105T100000Z'],
    `SUMMARY:<img src="${away}/title.png" onerror="top.caught = 'title'"> Party \u202Egpj.exe`,
    ...[`LOCATION:<img src="${away}/place.png">`, `URL:${away}/url`, `IMAGE:${away}/image.png`],
    ...[`ATTACH:${away}/attached`, 'ATTACH:file:///etc/passwd', `CONFERENCE:${away}/conference`],
    ...['ORGANIZER:mailto:boss@example.org', 'ATTENDEE:mailto:nora@example.org'],
    ...['BEGIN:VALARM', 'ACTION:AUDIO', 'TRIGGER:-PT1M', `ATTACH:${away}/alarm`, 'END:VALARM'],
    ...['END:VEVENT', 'END:VCALENDAR', '--part--'],
  ].join('\r\n');

/** Puts the message into its frame as it came, so that the frame is tried without the cleaning. */
const UNCLEANED = `
const { ExtensionRegistry, RemoteContentPolicy } = require('quenby-exports');
class Uncleaned {
  static formatMessageBody({ message }) {
    const text = /UNCLEANED:([\\w+/=]+)/.exec(message.body.replaceAll('<wbr>', ''));
    if (text) message.body = RemoteContentPolicy.REMOTE_CONTENT_BLOCKED_MARKER + atob(text[1]);
  }
}
exports.activate = () => ExtensionRegistry.MessageView.register(Uncleaned);
exports.deactivate = () => {};
`;

beforeAll(async () => {
  await new Promise<void>(resolve => stranger.listen(0, '127.0.0.1', resolve));
  const away = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  const html = attacks(away);
  // Where links go to, in the place of the person's browser.
  folder = await mkdtemp(join(tmpdir(), 'quenby-opened-'));
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${folder}/links'\n`);
  await writeFile(join(folder, 'links'), '');
  await chmod(join(folder, 'xdg-open'), 0o700);

  running = await startClientWithMail({
    fill(server, email) {
      const headers = ['Content-Type: text/html; charset=utf-8'];
      server.deliver(email, letter('As it arrives', { headers, text: html }));
      const text = `<p>UNCLEANED:${Buffer.from(html).toString('base64')}</p>`;
      server.deliver(email, letter('Past the cleaning', { headers, text }));
      const parts = ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=part'];
      server.deliver(email, letter('All is off', { headers: parts, text: cancellation(away) }));
    },
    packages: { uncleaned: UNCLEANED },
    env: { PATH: `${folder}${delimiter}${process.env.PATH}` },
  });
  page = running.page;
}, 120_000);
afterAll(async () => {
  await running?.stop();
  stranger.close();
  await rm(folder, { recursive: true });
});

async function open(subject: string): Promise<FrameLocator> {
  // Back from the conversation that was open.
  await page.evaluate(() => AppEnv.commands.dispatch('core:pop-sheet'));
  await page.getByText(subject).first().click({ timeout: 30_000 });
  await page.locator('.message-subject', { hasText: subject }).waitFor();
  const message = page.frameLocator('.message-iframe-container iframe');
  await message.getByText('The end of the message').waitFor();
  return message;
}

it.each([
  ['As it arrives', false],
  ['Past the cleaning', true],
])(
  'a message runs nothing, loads nothing and stays in its place: %s',
  async (subject, hasScripts) => {
    const address = page.url();
    const message = await open(subject);
    expect((await message.locator('script').count()) > 0).toBe(hasScripts);
    expect(await message.locator('style').filter({ visible: true }).count()).toBe(0);
    for (const link of await message.getByRole('link').all()) {
      await link.click({ force: true });
      await link.click({ force: true, button: 'middle' });
      await link.click({ force: true, modifiers: ['Shift'] });
    }
    for (const button of await message.getByRole('button').all())
      await button.click({ force: true });
    await page.waitForTimeout(1000);

    expect(requests).toEqual([]);
    expect(await page.evaluate(() => (window as any).caught)).toBeUndefined();
    expect(page.url()).toBe(address);
    expect(await page.title()).toContain(subject);
    const pages = running.client.browser.contexts().flatMap(context => context.pages());
    const hosts = new Set(pages.map(each => new URL(each.url()).host));
    // The spell checker is set up in Chromium's own page.
    hosts.delete('settings');
    expect(hosts).toEqual(new Set(['quenby.localhost']));
    expect(
      page
        .frames()
        .map(frame => frame.url())
        .filter(url => url.startsWith('http')),
    ).toEqual([address]);
    expect(await page.locator('.sheet-toolbar').first().isVisible()).toBe(true);
    await message.getByText('The end of the message').waitFor();
  },
);

it('opens links outside, and neither scripts nor files', async () => {
  const links = (await readFile(join(folder, 'links'), 'utf8')).trim().split('\n');
  expect(new Set(links.map(link => new URL(link).pathname))).toEqual(
    new Set(['/link', '/top', '/blank']),
  );
});

it('says who has sent a cancellation, and loads nothing that it names', async () => {
  await open('All is off');
  await page.getByText('This event has been cancelled by ben@example.org').waitFor();
  expect(await page.locator('.event-title').textContent()).toContain('<img src=');
  await page.waitForTimeout(500);
  expect(requests).toEqual([]);
  expect(await page.evaluate(() => (window as any).caught)).toBeUndefined();
});
