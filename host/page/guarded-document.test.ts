/*
 * Runs the built app in a real Chromium on a test display and checks that strangers' messages,
 * clicks, shortcuts, navigation and dropped files neither reach another server nor open or replace
 * a page. The host, its window and its page are started once and shared, so tests run in order on
 * what earlier ones left, such as the message frame. Evidence comes from two sides: `visits`,
 * which the stranger's server and our own handler fill, and values read back out of the page.
 * Since nothing signals that a thing did not happen, tests pause for a fixed time before they
 * look.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { CONTENT_SECURITY_POLICY } from '../../app/src/browser/content-security-policy';
import { connectInput, type DesktopInput } from '../../testing/desktop-input';
import { startDisplay, type TestDisplay } from '../../testing/display';
import { startTestHost, type TestHost } from '../../testing/test-host';
import { loadedPageOf } from '../../testing/window-page';
import type { ChromiumPage } from '../chromium-page';
import type { ServedFile } from '../contract';
import { PAGE_ORIGIN } from '../page-origin';
import { connectToDisplay, type XConnection } from '../x11/connection';

const DRAWING = '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="40"/>';

let display: TestDisplay;
let input: DesktopInput;
let desktop: XConnection;
let test: TestHost;
let page: ChromiumPage;
let stranger: Server;
let strangersAddress: string;
/**
 * Requests that should not have happened; an empty list is the proof in most tests below, so
 * whatever records here must stay reachable.
 */
const visits: string[] = [];

beforeAll(async () => {
  stranger = createServer((request, response) => {
    visits.push(`${request.method} ${request.url}`);
    response.end('<title>stranger</title>');
  });
  // Port 0 lets the system pick a free one, so the address can be read only once the server
  // listens.
  await new Promise<void>(done => stranger.listen(0, '127.0.0.1', done));
  strangersAddress = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;

  display = await startDisplay();
  input = await connectInput(display.name);
  desktop = await connectToDisplay(display.name);
  test = await startTestHost(display.name, { contentSecurityPolicy: CONTENT_SECURITY_POLICY });
  // Null for other names leaves `none.svg` without a picture, which the first test uses to try an
  // `onerror` handler.
  test.host.serveScheme('attachment', path =>
    path === 'drawing.svg' ? { contentType: 'image/svg+xml', body: DRAWING } : null,
  );
  // Public, because with "pages" a request without the cookie would be refused before `answerOwn`
  // could record it.
  test.host.serve('/own/', answerOwn, 'public');
  const window = test.host.createWindow({
    width: 600,
    height: 500,
    windowKey: 'default',
    loadSettings: {},
  });
  window.show();
  window.focus();
  page = await loadedPageOf(window);
  // It comes a while after the first window, and some tests count what is open.
  const isThere = async () => expect(await openTargets()).toContain(`${PAGE_ORIGIN}/root`);
  // The expectation throws until the target is listed, and `waitFor` then tries again.
  await vi.waitFor(isThere, { timeout: 30_000 });
});
afterAll(async () => {
  // The optional calls matter when `beforeAll` failed halfway and some of these were never
  // assigned.
  input?.close();
  desktop?.close();
  await test?.stop();
  await display?.stop();
  stranger?.close();
});

/** Pages of ours may stand in frames, as the interface needs it; in a message they run no script. */
function answerOwn(path: string): ServedFile {
  // These two are not recorded, since loading them is allowed; what counts is whether the script
  // runs and sets the flag on the topmost window.
  if (path === 'page') return { contentType: 'text/html', body: '<script src="script"></script>' };
  if (path === 'script') return { contentType: 'text/javascript', body: 'top.isHacked = true' };
  // The search form, for example, would arrive as "search", as the query is cut off before the
  // handler is asked, and leave "our own search".
  visits.push(`our own ${path}`);
  return { contentType: 'text/html', body: '' };
}

// Emptied in place, because the server and the handler hold on to this same array.
beforeEach(() => void visits.splice(0));

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/** Every page and dialog of Chromium. */
async function openTargets(): Promise<string[]> {
  const { targetInfos } = await page.send<{ targetInfos: { url: string }[] }>('Target.getTargets');
  return targetInfos.map(({ url }) => url);
}

/** Writes a message into a frame at a known place, as the reading pane does. */
const showMessage = (html: string) =>
  page.evaluate(`void (() => {
    let frame = document.querySelector('iframe');
    if (!frame) {
      frame = document.createElement('iframe');
      frame.sandbox = 'allow-same-origin allow-forms';
      frame.style = 'position: fixed; left: 0; top: 200px; width: 500px; height: 200px; border: 0';
      document.body.append(frame);
    }
    window.message = frame.contentDocument;
    message.open();
    message.write(${JSON.stringify(html)});
    message.close();
  })()`);

// The message frame's sandbox permits forms but no scripts, and keeps our origin so that the page
// can write into it and inspect it through `message`.
describe('a message from a stranger', () => {
  it('shows its inline pictures, and reaches nobody', async () => {
    await showMessage(`
      <img src="quenby://attachment/drawing.svg">
      <iframe src="${strangersAddress}/frame"></iframe>
      <object data="${strangersAddress}/object"></object>
      <meta http-equiv="refresh" content="0; url=${strangersAddress}/refresh">
      <form action="${strangersAddress}/form" method="post"><button>Send</button></form>
      <iframe src="/own/page"></iframe>
      <form action="/own/form" method="post"><button>Send</button></form>
      <form action="/own/search"><button>Search</button></form>
      <script>parent.isHacked = true; fetch('${strangersAddress}/script')</script>
      <img src="quenby://attachment/none.svg" onerror="parent.isHacked = true">`);
    // 60 is the width of `DRAWING`; a picture that failed to load would have 0.
    await vi.waitUntil(() => page.evaluate(`message.querySelector('img').naturalWidth === 60`));
    // Clicked from the page's script, which can reach into the frame, so that all three forms try
    // to submit.
    await page.evaluate(
      `void message.querySelectorAll('button').forEach(button => button.click())`,
    );
    await pause(500);
    expect(visits).toEqual([]);
    // `parent` and `top` in the attempts above both lead to this window, so one flag covers them;
    // `!!` turns the missing flag into false.
    expect(await page.evaluate('[!!window.isHacked, message.title]')).toEqual([false, '']);
  });

  // The modifiers are bits of Chromium's Input domain: 2 is Ctrl, 8 is Shift.
  it.each([
    ['a plain click', { button: 'left' }],
    ['a middle click', { button: 'middle' }],
    ['a click with Ctrl', { button: 'left', modifiers: 2 }],
    ['a click with Shift', { button: 'left', modifiers: 8 }],
  ])('opens nothing on %s', async (_name, click) => {
    const link = (path: string, target: string) =>
      `<a href="${strangersAddress}/${path}" target="${target}" style="display: block; height: 50px">`;
    await showMessage(`<body style="margin: 0">${link('same', '')}</a>${link('new', '_blank')}`);
    // The frame begins at 200 and each link is 50 high, so they cover 200 to 250 and 250 to 300,
    // and these are their middles.
    for (const y of [225, 275]) {
      const event = { x: 100, y, clickCount: 1, ...click };
      await page.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...event });
      await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...event });
    }
    await pause(300);
    expect(visits).toEqual([]);
    expect(await page.evaluate(`message.querySelectorAll('a').length`)).toBe(2);
  });
});

it('a link within a shadow tree opens nothing', async () => {
  // Listeners outside a shadow tree see its host as the event's target, here a paragraph, so a
  // guard that looks at the target alone would miss this link.
  const link = `<a href="${strangersAddress}/shadow" target="_blank">Link</a>`;
  const click = `void (() => {
    const host = document.createElement('p');
    host.attachShadow({ mode: 'open' }).innerHTML = ${JSON.stringify(link)};
    document.body.append(host);
    host.shadowRoot.querySelector('a').click();
    host.remove();
  })()`;
  // Counted as a user's gesture, so that Chromium's popup blocker is not what stops the new
  // window.
  await page.evaluate(click, { userGesture: true });
  await pause(300);
  expect(visits).toEqual([]);
});

it('a page cannot be led away', async () => {
  // The mark sits on the window object, and a newly loaded page would not have it.
  await page.evaluate(`void (window.isSame = true, location.href = '${strangersAddress}/page')`);
  await pause(300);
  expect(visits).toEqual([]);
  expect(await page.evaluate('isSame')).toBe(true);
});

describe('the shortcuts of Chromium', () => {
  const keys = [
    ...['n', 't', 'w', 'p', 'o', 's', 'j', 'u', 'r', 'f', 'h', 'd'].map(key => `Control_L+${key}`),
    ...['a', 'c', 'i', 'j', 'm', 'n', 't', 'w'].map(key => `Control_L+Shift_L+${key}`),
    ...['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'F11', 'F12'],
    ...['Alt_L+Home', 'Alt_L+Left', 'Alt_L+f', 'Control_L+Shift_L+Delete', 'Shift_L+Escape'],
  ];

  it.each([
    ['the page', `document.querySelector('textarea').focus()`],
    ['a message', `document.querySelector('iframe').contentWindow.focus()`],
  ])('do nothing with the focus in %s, and our keymaps see them', async (place, focus) => {
    await showMessage('<p>Hello</p>');
    await page.evaluate(`void (() => {
      window.seen = [];
      document.onkeydown = event => {
        if (!event.defaultPrevented && !/Control|Alt|Shift/.test(event.key)) seen.push(event.key);
      };
      ${focus};
    })()`);
    // `facts` is declared further down, but the whole `describe` body has run before any test
    // starts.
    const before = await facts();
    for (const key of keys) {
      // Pressed on the display rather than dispatched in the page, so that Chromium's own
      // shortcuts get their chance.
      await input.pressKeys(key);
      await pause(60);
    }
    await pause(500);
    expect(await facts()).toEqual(before);
    // Keys without Ctrl or Alt are passed on by whoever shows the message.
    const offered = keys.filter(key => place === 'the page' || /Control|Alt/.test(key));
    // Presses of the modifiers themselves are left out of `seen`, so each combination counts once:
    // all 33 in the page, and 24 in a message, without the eight function keys and Shift+Escape.
    expect(await page.evaluate('seen.length')).toBe(offered.length);
  });

  /** What a browser would change: its pages, the windows, and whether ours is still the same. */
  const facts = async () => [
    await openTargets(),
    await desktop.property(desktop.root, await desktop.atom('_NET_CLIENT_LIST')),
    await page.evaluate('[innerWidth, innerHeight, message.body.textContent, devicePixelRatio]'),
  ];
});

describe('what text fields need of Chromium', () => {
  it.each([
    ['a text field', `document.querySelector('textarea')`, true],
    ['rich text', `editor.querySelector('b')`, true],
    ['the page', 'document.body', false],
    ['a message', 'message.body', false],
  ])('in %s', async (_place, element, isEditable) => {
    await showMessage('Hello');
    // `dispatchEvent` returns false once a listener has prevented the event, so true means left
    // alone; this works only for cancelable events.
    const isLeftAlone = (event: string) => `${element}.dispatchEvent(new ${event})`;
    const options = 'bubbles: true, cancelable: true';
    // `editor` must keep its name, since the rich text case refers to it in its element
    // expression.
    const answers = await page.evaluate(`(() => {
      const editor = document.createElement('p');
      editor.contentEditable = true;
      editor.innerHTML = '<b>bold</b>';
      document.body.append(editor);
      const text = new DataTransfer();
      text.setData('text/plain', 'dragged');
      const file = new DataTransfer();
      file.items.add(new File(['x'], 'x.txt'));
      const answers = {
        menu: ${isLeftAlone(`MouseEvent('contextmenu', { ${options} })`)},
        text: ${isLeftAlone(`DragEvent('drop', { ${options}, dataTransfer: text })`)},
        file: ${isLeftAlone(`DragEvent('drop', { ${options}, dataTransfer: file })`)},
        copy: ${isLeftAlone(`KeyboardEvent('keydown', { ${options}, key: 'c', keyCode: 67, ctrlKey: true })`)},
        zoom: ${isLeftAlone(`WheelEvent('wheel', { ${options}, ctrlKey: true })`)},
      };
      editor.remove();
      return answers;
    })()`);
    // Only the menu and dropped text depend on the place; a file and zooming are prevented
    // everywhere, copying nowhere.
    expect(answers).toEqual({
      menu: isEditable,
      text: isEditable,
      file: false,
      copy: true,
      zoom: false,
    });
  });

  it('is also there for editing commands in a message', async () => {
    await showMessage('<p>Hello</p>');
    await page.evaluate(`void document.querySelector('iframe').contentWindow.focus()`);
    // The command names no target, hence the focus is moved into the frame first.
    await page.evaluate(`quenbyHost.edit('selectAll')`);
    await vi.waitUntil(() => page.evaluate(`String(message.getSelection()) === 'Hello'`));
  });
});

it('a file dropped beside every drop zone changes nothing, and one in a zone has its path', async () => {
  // Any real file would do; this one surely exists and its path is known.
  const file = fileURLToPath(import.meta.url);
  await page.evaluate(`void (() => {
    const zone = document.querySelector('header');
    zone.ondragover = event => event.preventDefault();
    zone.ondrop = async event => {
      const [dropped] = event.dataTransfer.files;
      const made = new File(['x'], 'made.txt');
      window.paths = await Promise.all([dropped, made].map(quenbyHost.pathOfFile));
    };
  })()`);
  const before = await openTargets();
  // 250 lies within the message frame that earlier tests left, and 10 is meant for the header. The
  // zone comes last: had an earlier drop replaced the page, its handlers would be gone and `paths`
  // would never appear.
  for (const y of [180, 250, 10]) {
    const data = { items: [], files: [file], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop']) {
      await page.send('Input.dispatchDragEvent', { type, x: 300, y, data });
    }
  }
  await vi.waitUntil(() => page.evaluate('window.paths'));
  // A file made by a script has no path on disk, hence the empty string.
  expect(await page.evaluate('paths')).toEqual([file, '']);
  expect(await openTargets()).toEqual(before);
});
