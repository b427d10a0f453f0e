/*
 * Shows files in a real browser window and checks that their content stays inert: markup in plain
 * text, scripts, redirects and forbidden paths. A small xdg-open script records the links that are
 * opened outside. One host and one display serve all the tests, and show gives the page to look
 * into.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../testing/display';
import { startTestHost, type TestHost } from '../testing/test-host';
import type { ChromiumPage } from './chromium-page';
import { FileViewer } from './file-viewer';

let display: TestDisplay;
let test: TestHost;
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-viewer-'));
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${folder}/links'\n`);
  await chmod(join(folder, 'xdg-open'), 0o700);
  // Put first in PATH, so that this xdg-open is found before the system's own.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  display = await startDisplay();
  test = await startTestHost(display.name);
});
afterAll(async () => {
  await test.stop();
  await display.stop();
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

/** Shows a file with this text, and gives the window's page. */
async function show(name: string, text: string): Promise<ChromiumPage> {
  const path = join(folder, name);
  await writeFile(path, text);
  test.host.files.allow(path);
  // The spy still calls the real method; it is there only to get hold of the page, which is the
  // first argument.
  const opened = vi.spyOn(FileViewer.prototype as any, 'keepOnPage');
  await test.host.files.show(path, 'The title');
  return opened.mock.lastCall![0] as ChromiumPage;
}

it('shows the source of a message as text', async () => {
  const page = await show('a1b2', 'Subject: <b>Hello</b>\n\n<script>document.title = 1</script>');
  expect(await page.evaluate('document.body.innerText')).toContain('Subject: <b>Hello</b>');
});

it('runs no script, and opens links outside when somebody clicks on them', async () => {
  // The refresh would leave for never.example and the script would set an id, so either would
  // leave a trace. The link fills the window, so a click at 50, 50 hits it.
  const page = await show(
    'a1b2.html',
    `<meta http-equiv="refresh" content="0;url=http://never.example/"><script>document.body.id = 'caught'</script>
    <a href="http://x.example/a" style="position: fixed; inset: 0">Link</a>`,
  );
  const click = (type: string) =>
    page.send('Input.dispatchMouseEvent', { type, x: 50, y: 50, button: 'left', clickCount: 1 });
  // The file of links does not exist until a click has worked, so reading it fails and the click
  // is tried again. Several clicks may get through, hence toContain.
  await vi.waitFor(async () => {
    await click('mousePressed');
    await click('mouseReleased');
    expect(await readFile(join(folder, 'links'), 'utf8')).toContain('http://x.example/a\n');
  });
  expect(await readFile(join(folder, 'links'), 'utf8')).not.toContain('never');
  // The id shows whether the script ran, and the protocol whether the window is still on the file.
  const state = 'JSON.stringify([document.body.id, document.title, location.protocol])';
  expect(await page.evaluate(state)).toBe('["","The title","file:"]');
});

it('shows no file that is closed to pages', async () => {
  // This path was never given to allow, unlike those that go through show above.
  await expect(test.host.files.show('/etc/passwd', '')).rejects.toThrow('permission denied');
});
