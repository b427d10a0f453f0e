/*
 * Starts a test host on a display of its own and uses its services the way a page does, through
 * `quenbyHost` in the main window, then checks the effect on disk, on the clipboard, in other
 * programs or in a second window. One host, one window and one home folder serve all tests, so a
 * test that hides the window or moves the focus affects those after it. The dialog tests also
 * attach Playwright to the host's debugging port, to find and operate the windows that dialogs
 * open.
 */
import Database from 'better-sqlite3';
import { existsSync } from 'node:fs';
import { chmod, mkdir, mkdtemp, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import type { HostRequests } from '../app/src/platform/host-requests';
import { press } from '../testing/client';
import { connectInput, type DesktopInput } from '../testing/desktop-input';
import { startDisplay, type TestDisplay } from '../testing/display';
import { bundlePageModule } from '../testing/page-module';
import { readSelection } from '../testing/selection';
import { startTestHost, type TestHost } from '../testing/test-host';
import type { ChromiumPage } from './chromium-page';
import type { HostWindow } from './contract';
import type { DesktopWindow } from './desktop-window';
import { connectToDisplay } from './x11/connection';

/** Milliseconds, also for a machine that is busy with other tests. */
const LONG_ENOUGH = 15_000;

let display: TestDisplay;
let input: DesktopInput;
let test: TestHost;
/** The person's home folder. */
let home: string;
let window: HostWindow;
let page: ChromiumPage;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'quenby-home-'));
  await mkdir(join(home, 'Documents'));
  await writeFile(join(home, 'Documents', 'letter.txt'), 'Dear Ann');
  // The environment is changed before the host starts, so that the host sees this home folder from
  // its beginning.
  vi.stubEnv('HOME', home);
  // The home folder comes first in the search path: the `xdg-open` that a later test writes there
  // is found before an installed one.
  vi.stubEnv('PATH', `${home}${delimiter}${process.env.PATH}`);
  // With port 0 the system picks a free one. The dialog tests read the number from
  // `debuggingPort`.
  vi.stubEnv('QUENBY_DEBUGGING_PORT', '0');
  display = await startDisplay();
  input = await connectInput(display.name);
  test = await startTestHost(display.name);
  window = test.host.createWindow({ width: 800, height: 600, loadSettings: {}, windowKey: 'main' });
  window.show();
  page = await pageOf(window);
});

// The host stops before the display that its windows are on, and the folder goes last, when
// nothing uses it any more.
afterAll(async () => {
  await test.stop();
  input.close();
  await display.stop();
  vi.unstubAllEnvs();
  await rm(home, { recursive: true });
});

async function pageOf(opened: HostWindow): Promise<ChromiumPage> {
  // A window has no page yet right after it was made, so this polls until there is one and then
  // waits for it to load.
  const found = await vi.waitUntil(() => (opened as DesktopWindow).chromiumPage, LONG_ENOUGH);
  await found.untilLoaded();
  return found;
}

/** What a page gets when it asks. */
function ask<Channel extends keyof HostRequests>(
  channel: Channel,
  ...args: Parameters<HostRequests[Channel]>
): Promise<ReturnType<HostRequests[Channel]>> {
  // The arguments become source text for the page: `files:exists` with `/a` gives
  // `"files:exists","/a"`. JSON has no form for undefined, for which the word itself is written.
  const list = [channel, ...args].map(value => JSON.stringify(value) ?? 'undefined').join();
  return page.evaluate(`quenbyHost.invoke(${list})`);
}

async function reload() {
  // The mark lives on the old document's window and is gone in the new one. Without it, the wait
  // for loading could be met by the page that is about to go.
  await page.evaluate('void (window.isOld = true)');
  window.reload();
  // A question can fail while one document replaces the other; that counts as not yet reloaded.
  await vi.waitUntil(() => page.evaluate('!window.isOld').catch(() => false), LONG_ENOUGH);
  await page.untilLoaded();
}

describe('pages', () => {
  it('query the mail database, also after a reload', async () => {
    const database = new Database(join(test.configDirPath, 'larchfield.db'));
    database.pragma('journal_mode = WAL');
    database.exec(`CREATE TABLE Thread (id); INSERT INTO Thread VALUES ('t1')`);
    // Opened by the page before the reload and queried by the one after it, which doesn't open it
    // again.
    await ask('database:open');
    await reload();
    const answer = await ask('database:query', 'SELECT id FROM Thread WHERE id = ?', ['t1']);
    expect(answer.result).toEqual([{ id: 't1' }]);
    database.close();
  });

  it('run engines, which end with the page', async () => {
    const engine = join(test.resourcePath, 'drovan');
    const died = join(home, 'engine-died');
    // The script takes the engine's place in the resource folder. It reports when it is ready,
    // repeats what it reads, and leaves a file behind on SIGTERM, by which its end can be seen
    // from here.
    await writeFile(
      engine,
      `#!${process.execPath}
      import { writeFileSync } from 'node:fs';
      process.on('SIGTERM', () => { writeFileSync('${died}', ''); process.exit(); });
      process.stdin.on('data', data => process.stdout.write('heard ' + data));
      process.stdout.write('ready\\n');`,
    );
    await chmod(engine, 0o700);
    await page.evaluate(`{
      window.lines = [];
      quenbyHost.on('engine:deltas', (run, lines) => window.lines.push(...lines));
    }`);
    const account = { emailAddress: 'ann@example.com' };
    await ask('engine:start', { account, identity: null, identityServer: '' });
    // The script puts `heard ` before a chunk, not before a line. Account and identity arrive
    // together as two lines, so the second is a bare `null`.
    await vi.waitFor(
      async () =>
        expect(await page.evaluate('lines')).toEqual([
          'ready',
          `heard ${JSON.stringify(account)}`,
          'null',
        ]),
      LONG_ENOUGH,
    );
    await reload();
    await vi.waitUntil(() => existsSync(died), LONG_ENOUGH);
  });

  it('use files where they may, and nowhere else', async () => {
    const folder = join(test.configDirPath, 'files', 'a', 'b');
    const file = join(folder, 'ünïcode.txt');
    await ask('files:make-folder', folder);
    await ask('files:create', file, 'one');
    await ask('files:append', file, ' two three');
    // `files:create` refuses a file that exists, even with nothing to write, so the content put
    // together above survives.
    await expect(ask('files:create', file, '')).rejects.toThrow('EEXIST');
    // The mask leaves the permission bits and drops the file type that `mode` holds too. Neither
    // file nor folder is open to other users.
    expect((await stat(file)).mode & 0o777).toBe(0o600);
    expect((await stat(folder)).mode & 0o777).toBe(0o700);
    await ask('files:copy', file, `${file}.copy`, { flush: true });
    await ask('files:rename', `${file}.copy`, join(folder, 'copy'));
    // The last five bytes of `one two three` are `three`. They are decoded in the page, so that a
    // plain text comes back through `evaluate`.
    const end = `quenbyHost.invoke('files:read', ${JSON.stringify(file)}, { lastBytes: 5 })`;
    expect(await page.evaluate(`${end}.then(bytes => new TextDecoder().decode(bytes))`)).toBe(
      'three',
    );
    await ask('files:remove', file);
    expect(await ask('files:list', folder)).toEqual(['copy']);
    await expect(ask('files:stat', file)).rejects.toThrow('ENOENT');

    const content = (path: string) =>
      page.evaluate(`quenbyHost.fileAt(${JSON.stringify(path)}).then(file => file.text())`);
    expect(await content(join(folder, 'copy'))).toBe('one two three');
    await expect(content(folder)).rejects.toThrow('is no file');
    // Whoever has a file may soon write there, so files for reading alone are not given away.
    for (const closed of [
      join(test.configDirPath, 'config.json'),
      join(test.resourcePath, 'package.json'),
      join(folder, '..', '..', '..', 'larchfield.db'),
      '/etc/hostname',
    ]) {
      await expect(content(closed)).rejects.toThrow('EACCES');
    }

    const letter = join(home, 'Documents', 'letter.txt');
    expect(await ask('files:exists', join(home, 'Documents'))).toBe(true);
    // For a file out of reach the page hears that it doesn't exist, while reading it is refused
    // outright. This needs a letter that has not been allowed yet, so it must run before the test
    // whose chooser picks the same file.
    expect(await ask('files:exists', letter)).toBe(false);
    await expect(ask('files:read', letter)).rejects.toThrow('EACCES');
    test.host.files.allow(letter);
    expect(await ask('files:exists', letter)).toBe(true);
  });

  it('hear of changes to a file, also when it is replaced', async () => {
    const file = join(test.configDirPath, 'keymap.json');
    // Adding a comparison counts 1 or 0, so events for other names, such as `keymap.json.new`,
    // leave the number alone.
    await page.evaluate(`{
      window.changes = 0;
      quenbyHost.on('files:changed', (watch, name) => (changes += name === 'keymap.json'));
    }`);
    const watch = await ask('files:watch', file);
    await writeFile(`${file}.new`, '{}');
    await ask('files:rename', `${file}.new`, file);
    await vi.waitFor(async () => expect(await page.evaluate('changes')).toBe(1), LONG_ENOUGH);
    await page.evaluate(`quenbyHost.send('files:unwatch', ${watch})`);
    await ask('files:write', file, '{ }');
    // That no event comes can't be polled for; this gives one that was still sent the time to
    // arrive.
    await setTimeout(200);
    expect(await page.evaluate('changes')).toBe(1);
  });

  it('fetch from any server, with forms, headers and refusals', async () => {
    const server = createServer(async (request, response) => {
      const chunks: Buffer[] = [];
      for await (const chunk of request) chunks.push(chunk);
      // A Request parses the multipart body, for which it needs the original content type with its
      // boundary. The server then sends back what it got: the origin as a header, the
      // authorization and the file's text as the body.
      const form = await new Request('http://x/', {
        method: 'POST',
        headers: { 'content-type': request.headers['content-type']! },
        body: Buffer.concat(chunks),
      }).formData();
      // A 404 with an unusual status text shows that a refusal by the server reaches the page as
      // an answer, not as an error.
      response.writeHead(404, 'Gone Fishing', { 'x-origin': request.headers.origin });
      response.end(`${request.headers.authorization} ${await (form.get('file') as File).text()}`);
    });
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
    const { port } = server.address() as AddressInfo;
    // The module's exports are then reached in the page as `tested`.
    await page.evaluate(await bundlePageModule('app/src/platform/http-client.ts'));
    const answer = await page.evaluate(`(async () => {
      const body = new FormData();
      body.append('file', new Blob(['picture']), 'a.png');
      const headers = { Authorization: 'Basic eDo=', Origin: 'https://mail.example' };
      const answer = await tested.fetchFromAnywhere('http://127.0.0.1:${port}/', {
        method: 'POST', body, headers,
      });
      const { status, statusText, url } = answer;
      return [status, statusText, url, answer.headers.get('x-origin'), await answer.text()];
    })()`);
    expect(answer).toEqual([
      404,
      'Gone Fishing',
      `http://127.0.0.1:${port}/`,
      'https://mail.example',
      'Basic eDo= picture',
    ]);
    // `close` waits for open connections to end, and one kept alive would hold it up.
    server.closeAllConnections();
    await new Promise(resolve => server.close(resolve));
    await setTimeout(50); // our end of the connection hears of it, too
    await expect(
      page.evaluate(`tested.fetchFromAnywhere('http://127.0.0.1:${port}/')`),
    ).rejects.toThrow('ECONNREFUSED');
  });

  it('write to the clipboard, also from a window without the focus', async () => {
    const other = test.host.createWindow({
      width: 300,
      height: 200,
      loadSettings: {},
      windowKey: 'b',
    });
    other.show();
    await pageOf(other);
    // The second window must have the focus before the first one writes. It also does the reading,
    // since Chromium lets only a focused document read the clipboard.
    await vi.waitUntil(() => other.state.isFocused, LONG_ENOUGH);
    await ask('clipboard:write-text', 'copied');
    const otherPage = await pageOf(other);
    expect(await otherPage.evaluate('navigator.clipboard.readText()')).toBe('copied');

    const dot = '<svg xmlns="http://www.w3.org/2000/svg" width="3" height="2"/>';
    // An SVG goes in and a PNG comes out; its 3 by 2 pixels show that the drawing's own size was
    // kept.
    await ask('clipboard:write-image', `data:image/svg+xml,${encodeURIComponent(dot)}`);
    expect(
      await otherPage.evaluate(`navigator.clipboard.read().then(async ([item]) => {
        const { width, height } = await createImageBitmap(await item.getType('image/png'));
        return [item.types.join(), width, height];
      })`),
    ).toEqual(['image/png', 3, 2]);
    other.destroy();
  });

  it('offer a text to a click with the middle button, also in other programs', async () => {
    test.host.clipboard.writeSelection('Zürich');
    const program = await connectToDisplay(display.name);
    const text = await program.atom('UTF8_STRING');
    const selected = async (form: string) => (await readSelection(program, 'PRIMARY', form))!;
    // The answer to TARGETS is a list of 32-bit atoms, so offset 4 is its second entry. As long as
    // there is no answer to read, the callback throws and is tried again.
    await vi.waitFor(async () => expect((await selected('TARGETS')).readUInt32LE(4)).toBe(text));
    expect((await selected('UTF8_STRING')).toString()).toBe('Zürich');
    program.close();
  });

  it('hand links and files to the desktop, with the file mask of the person', async () => {
    const opened = join(home, 'opened');
    // Takes the place of the desktop's opener and notes the file mask, the number of arguments and
    // the first argument of each call.
    await writeFile(join(home, 'xdg-open'), `#!/bin/sh\necho "$(umask) $#" "$1" >> '${opened}'\n`);
    await chmod(join(home, 'xdg-open'), 0o700);
    const link = 'https://example.com/a%20b?q=$(touch%20x)&r=`id`';
    await ask('shell:open-external', link);
    expect(await ask('shell:open-path', test.configDirPath)).toBe('');
    // One argument with `$(touch%20x)` and the backquotes intact: no shell has interpreted the
    // link on its way.
    expect(await readFile(opened, 'utf8')).toBe(`0022 1 ${link}\n0022 1 ${test.configDirPath}\n`);

    await expect(ask('shell:open-external', 'file:///etc/passwd')).rejects.toThrow('not opened');
    expect(await ask('shell:open-path', join(home, 'Documents'))).toContain('EACCES');
    expect(await ask('shell:open-path', join(test.configDirPath, 'gone'))).toContain('ENOENT');
    // Writing over the script keeps its mode, so it is still executable.
    await writeFile(join(home, 'xdg-open'), '#!/bin/sh\nexit 4\n');
    await expect(ask('shell:open-external', link)).rejects.toThrow('xdg-open ended with 4');
  });
});

describe('dialogs', () => {
  // `cancelId` is the answer for every way out without a button: Escape, an abort or a closed
  // window give response 1.
  const question = { message: 'Really?', buttons: ['Yes', 'No'], defaultId: 0, cancelId: 1 };
  const boxInPage = `document.querySelector('quenby-message-box')`;

  let browser: Browser;
  beforeAll(async () => {
    browser = await chromium.connectOverCDP(`http://127.0.0.1:${test.host.debuggingPort}`);
  });
  afterAll(() => browser.close());

  const openDialog = () =>
    browser
      .contexts()[0]!
      .pages()
      .find(found => found.url().includes('/dialog/'));
  const dialog = () => vi.waitUntil(openDialog, LONG_ENOUGH) as Promise<Page>;
  /** Otherwise the next one would be looked for in the former. */
  const untilClosed = () => vi.waitUntil(() => !openDialog(), LONG_ENOUGH);
  // Waits for the dialog's window to go, because `openDialog` takes the first page with `/dialog/`
  // in its address.
  afterEach(untilClosed);

  it('are drawn by the page that they are about', async () => {
    await page.evaluate(await bundlePageModule('app/src/platform/host-message-boxes.ts'));
    await page.evaluate('tested.showHostMessageBoxes()');
    const answer = test.host.dialogs.messageBox(question, window);
    await vi.waitUntil(() => page.evaluate(`${boxInPage} !== null`), LONG_ENOUGH);
    window.focus();
    await vi.waitUntil(() => window.state.isFocused, LONG_ENOUGH);
    // A key press on the display, not an event made in the page, so the window needs the focus
    // first.
    await input.pressKeys('Escape');
    expect(await answer).toEqual({ response: 1, checkboxChecked: false });
  });

  it('get a window of their own when the page is busy, and are not shown twice', async () => {
    // `tell` doesn't wait for the answer. The loop keeps the page's thread busy for two seconds,
    // and the pause after it lets the loop begin before the question is asked.
    page.tell('Runtime.evaluate', {
      expression: 'for (const end = Date.now() + 2000; Date.now() < end; );',
    });
    await setTimeout(100);
    const answer = test.host.dialogs.messageBox(question, window);
    await (await dialog()).getByText('Yes').click();
    expect(await answer).toEqual({ response: 0, checkboxChecked: false });
    // The page can answer this once its loop has ended. By then it must not draw the question that
    // was already answered in the other window.
    expect(await page.evaluate(`${boxInPage} === null`)).toBe(true);
  });

  it('go by themselves when their question has settled itself', async () => {
    const settled = new AbortController();
    const answer = test.host.dialogs.messageBox(question, window, settled.signal);
    await (await dialog()).getByText('Really?').waitFor();
    settled.abort();
    expect(await answer).toEqual({ response: 1, checkboxChecked: false });
  });

  it('get a window of their own when nobody sees the page; closing it cancels', async () => {
    window.hide();
    const answer = test.host.dialogs.messageBox(question, window);
    const box = await dialog();
    await box.getByText('Really?').waitFor();
    // Closing the window may take the page away before `evaluate` has its answer, so an error here
    // means nothing.
    await box.evaluate('void window.close()').catch(() => {});
    expect(await answer).toEqual({ response: 1, checkboxChecked: false });
    // The tests after this one use the same window and expect it to be visible.
    window.show();
  });

  it('choose files, which the page may then read', async () => {
    // Not awaited yet: the promise settles when the chooser is done, and the steps in between
    // operate it.
    const chosen = ask('dialog:open', { properties: ['openFile'] });
    const chooser = await dialog();
    await chooser.getByRole('option', { name: 'Documents' }).dblclick();
    await chooser.getByText('letter.txt').dblclick();
    const [path] = await chosen;
    expect(path).toBe(join(home, 'Documents', 'letter.txt'));
    // `Dear Ann` has eight bytes.
    expect(await ask('files:stat', path!)).toMatchObject({ size: 8 });
  });

  it('choose a folder, a new one among them', async () => {
    const chosen = ask('dialog:open', { properties: ['openDirectory', 'createDirectory'] });
    const chooser = await dialog();
    await chooser.getByText('New Folder').click();
    // No field is clicked first; the name goes to whatever has the focus after New Folder.
    await chooser.keyboard.type('Invoices');
    await chooser.keyboard.press('Enter');
    await chooser.locator('nav').getByText('Invoices').waitFor();
    await chooser.getByText('Choose Folder').click();
    const [path] = await chosen;
    expect(path).toMatch(/\/Invoices$/);
    expect(await readdir(path!)).toEqual([]);

    // Otherwise `dialog` could return the first chooser while it is still closing.
    await untilClosed();
    const next = ask('dialog:open', { properties: ['openFile'] });
    const where = (await dialog()).locator('nav [aria-current]');
    // The next chooser begins in the folder chosen last, although this one asks for a file.
    await expect.poll(() => where.innerText()).toBe('Invoices');
    await (await dialog()).getByText('Cancel').click();
    expect(await next).toEqual([]);
  });

  it('ask before a file is replaced, and take no folders from a name on offer', async () => {
    // Of the offered path just `letter.txt` is kept. That name exists in Documents, so saving
    // there brings up the question about replacing it.
    const saved = ask('dialog:save', { defaultPath: '../../etc/letter.txt' });
    const chooser = await dialog();
    await chooser.locator('aside').getByText('Documents').click();
    await chooser.getByText('Save', { exact: true }).click();
    await press(chooser, 'Replace');
    expect(await saved).toBe(join(home, 'Documents', 'letter.txt'));
  });

  it('let no other page look into folders', async () => {
    // The channel exists for the choosers' own pages. The main window's page is refused by who it
    // is, whatever folder it names.
    const request = `quenbyHost.invoke('host:dialog-list-folder', '/')`;
    await expect(page.evaluate(request)).rejects.toThrow('for file choosers only');
  });
});
