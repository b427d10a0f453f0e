/*
 * Runs the web client in browsers that are not Chromium, against a mail service and a small
 * foreign server, both local. One set of messages is delivered to two people before the tests, and
 * each browser signs in as one of them. Its tests then share a single window and build on the
 * state that the former ones leave, so their order matters. `requests` and the mark `caught` show
 * whether a message has made the browser load or run something. Functions passed to `evaluate` run
 * in the page and see nothing of this module but their arguments.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, dirname } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { letter } from './engine-bed';
import { attacks } from './hostile-markup';
import { ServiceBed } from './service-bed';
import { dropFiles } from './file-manager';
import { FirefoxBrowser, isFirefoxInstalled } from './firefox-browser';
import { KEYS, type OtherBrowser } from './other-browser';
import { WebKitBrowser } from './webkit-browser';

// Real browsers are slow to start, and some tests wait for seconds on purpose.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

/**
 * `person` is a function because `bed` is declared further down and can't be read yet when this
 * list is made.
 */
const browsers = [
  { name: 'the engine of Safari', open: () => WebKitBrowser.open(), person: () => bed.ann },
  // Not every system has it.
  ...(isFirefoxInstalled()
    ? [{ name: 'Firefox', open: () => FirefoxBrowser.open(), person: () => bed.ben }]
    : []),
];

/**
 * The test drags its own source file and its folder, so it needs no files made for it.
 */
const FILE = fileURLToPath(import.meta.url);
const FOLDER = dirname(FILE);
/**
 * Paragraphs in each of the three messages of one conversation. The differing lengths show whether
 * each frame gets its own height.
 */
const LINES = [3, 30, 8];

/** Hears what a message makes the browser ask for. */
const requests: string[] = [];
const stranger = createServer(({ url }, response) => {
  // Browsers ask each site for its icon, sooner or later.
  if (url !== '/favicon.ico') requests.push(url!);
  // If such a page ran in a frame, it would leave `caught` on the outermost window, where the
  // tests look for it.
  response.end('<script>top.caught = "page"</script>');
});

const bed = new ServiceBed({ site: true });
let browser: OtherBrowser;
let away: string;

beforeAll(async () => {
  // Port 0 lets the system choose a free one. The address is known only after this, which is why
  // the messages that contain it are written here.
  await new Promise<void>(resolve => stranger.listen(0, '127.0.0.1', resolve));
  away = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  const headers = ['Content-Type: text/html; charset=utf-8'];
  // What one has read would look different for the other.
  const send = (mail: string) => {
    for (const { email } of [bed.ann, bed.ben]) bed.mail.deliver(email, mail);
  };
  const deliver = (subject: string, text: string, more: readonly string[] = []) =>
    send(letter(subject, { headers: [...headers, ...more], text }));
  for (const lines of LINES) {
    const text = '<p>Beech and oak</p>'.repeat(lines);
    // The common reference is what joins the three messages into one conversation.
    deliver('Trees', text, ['References: <trees@example.org>']);
  }
  deliver('Account', `<a href="${away}/confirm">Confirm your address</a>`);
  deliver('Hostile', attacks(away));
  const enclosed = letter('Enclosed', { headers, text: attacks(away) });
  // Wraps the hostile letter as an attached message. The empty string before it gives the blank
  // line that ends the headers of its part, without which its first lines would count among them.
  send(
    letter('Forwarded', {
      headers: ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=b'],
      text: [
        ...[
          '--b',
          'Content-Type: message/rfc822',
          'Content-Disposition: attachment; filename=a.eml',
        ],
        ...['', enclosed, '--b--'],
      ].join('\r\n'),
    }),
  );
});
afterAll(() => void stranger.close());

/** In pixels of the screen. Firefox alone tells where its page begins. */
function middleOnScreen(selector: string): readonly [number, number] {
  // Measured from the corner of the visible page, so the place of the page on the screen has to be
  // added.
  const { left, top, width, height } = document.querySelector(selector)!.getBoundingClientRect();
  // The fallbacks take the frame of the window to be equally wide left and right, and all bars to
  // lie above the page. With `screenX` 100, an outer width of 1020 and an inner one of 1000, `x`
  // is 110; an element at 50 that is 200 wide then has its middle at 260.
  const {
    mozInnerScreenX: x = screenX + (outerWidth - innerWidth) / 2,
    mozInnerScreenY: y = screenY + outerHeight - innerHeight,
  } = window as { readonly mozInnerScreenX?: number; readonly mozInnerScreenY?: number };
  return [Math.round(x + left + width / 2), Math.round(y + top + height / 2)];
}

describe.each(browsers)('$name', ({ name, open: openBrowser, person }) => {
  beforeAll(async () => {
    browser = await openBrowser();
    await browser.goTo(bed.site);
    await browser.click('button', 'Sign in with Kestova');
    await browser.click('input[type=email]');
    const { email, password } = person();
    await browser.type(`${email}${KEYS.tab}${password}${KEYS.enter}`);
    await browser.click('button', 'Continue');
    // Waits until the mail is there, so that the tests can begin with the list.
    await browser.find('.thread-list .list-item', 'Trees');
  });
  // `browser` is undefined if the first one didn't open.
  afterAll(() => browser?.close());

  const FRAME = '.message-iframe-container iframe';

  async function open(subject: string): Promise<void> {
    await browser.click('.thread-list .list-item', subject);
    // Waiting for the subject first keeps a frame of the conversation shown before from passing
    // for the new one.
    await browser.find('.message-subject', subject);
    await browser.find(FRAME);
  }

  it('writes a letter by keyboard alone', async () => {
    await browser.type('c');
    await browser.find('.to-field :focus');
    await browser.type('ben@example.org');
    // Some menus lie between.
    const isAtSubject = () =>
      browser.evaluate(() => document.activeElement!.matches('[name=subject]'));
    while (!(await isAtSubject())) await browser.type(KEYS.tab);
    await browser.type(`Lunch${KEYS.tab}Dear Ben`);
    await browser.find('.quenby-composer-overlay [data-slate-editor]', 'Dear Ben');
    // Left open, the letter would still be there for the tests that follow.
    await browser.click('.quenby-composer-overlay [title^=Close]');
  });

  /** Drags a file there, and sees that it opens in no tab. */
  async function dropOn(place: string, path = FILE): Promise<void> {
    // `middleOnScreen` throws if the element is missing, so it has to be there first.
    await browser.find(place);
    await dropFiles(browser.display, [path], await browser.evaluate(middleOnScreen, place));
    // Gives the browser time to go to the file; checked at once, the address would still be the
    // old one.
    await setTimeout(500);
    expect(await browser.evaluate(() => location.href)).toBe(`${bed.site}/`);
    // This holds as long as no link has been opened, so tests that drop files have to come before
    // the one that opens a second tab.
    expect(await browser.tabs()).toHaveLength(1);
  }

  it('keeps its page when a file falls on the list or on a message', async () => {
    await open('Account');
    await dropOn('.thread-list');
    await dropOn(FRAME);
  });

  it('gives each message of a conversation as much room as it takes', async () => {
    await open('Trees');
    // Height of each frame less that of the content in it: 0 is a perfect fit, a positive number
    // an empty strip, a negative one text cut off.
    const roomLeft = () =>
      browser.evaluate(
        frames =>
          [...document.querySelectorAll<HTMLIFrameElement>(frames)].map(
            ({ clientHeight, contentDocument }) =>
              clientHeight - contentDocument!.body.lastElementChild!.clientHeight,
          ),
        FRAME,
      );
    // Firefox has parts of a pixel, and counts whole ones.
    await expect
      .poll(async () => (await roomLeft()).filter(room => Math.abs(room) <= 1))
      .toHaveLength(LINES.length);
  });

  // On Linux, the engine of Safari tells pages no more of a file than its address.
  it.runIf(name === 'Firefox')('attaches a file that is dragged into a letter', async () => {
    // A reply gives the letter into which the file is dropped.
    await open('Trees');
    await browser.type('r');
    await dropOn('[data-slate-editor]');
    await browser.find('.file-attachment-item', basename(FILE));
    await dropOn('[data-slate-editor]', FOLDER);
    // The box keeps its text in a shadow root, which the text of the document doesn't include.
    const question = () =>
      browser.evaluate(
        () => document.querySelector('quenby-message-box')?.shadowRoot?.textContent ?? '',
      );
    await expect.poll(question).toContain('is a directory. Try compressing it');
    await browser.type(KEYS.escape);
  });

  it('opens links in a tab of their own', async () => {
    await open('Account');
    // Emptied in place, because the server goes on adding to this same array.
    requests.length = 0;
    await browser.inFrame(FRAME, () => browser.click('a'));
    await expect.poll(() => requests).toEqual(['/confirm']);
    expect(await browser.tabs()).toHaveLength(2);
  });

  it('drags conversations instead of marking their words', async () => {
    const row = '.thread-list .list-item';
    const selects = () =>
      browser.evaluate(selector => {
        // For Firefox, "auto" stands for what is around it.
        let element = document.querySelector(selector)!;
        const value = () => getComputedStyle(element).webkitUserSelect;
        // Climbs until an element has a value of its own: a row and its parent with "auto" below
        // an element with "none" give "none".
        while (value() === 'auto' && element.parentElement) element = element.parentElement;
        return value();
      }, row);
    expect(await selects()).toBe('none');
  });

  /** Puts it there as if it had slipped past the cleaning, and presses whatever can be pressed. */
  const attackWith = (html: string) =>
    browser.evaluate(
      (frame, markup) => {
        const inner = document.querySelector<HTMLIFrameElement>(frame)!.contentDocument!;
        // Scripts in a fragment made this way run once they are inserted, while those set through
        // `innerHTML` never would, and the test would prove nothing.
        inner.body.append(inner.createRange().createContextualFragment(markup));
        // Covers links whose address begins with `java`, as `javascript:` does.
        for (const button of inner.querySelectorAll<HTMLElement>('button, [href^="java"]')) {
          button.click();
        }
      },
      FRAME,
      html,
    );

  /** What becomes of a script that the policy of the page around the frame allows. */
  const loadInFrame = (script: string) =>
    browser.evaluate(
      (frame, src) => {
        const inner = document.querySelector<HTMLIFrameElement>(frame)!.contentDocument!;
        const element = Object.assign(inner.createElement('script'), { src });
        return new Promise<string>(resolve => {
          // The first outcome counts: "load", "error", or "refused" after two seconds of silence.
          // The handlers are set before the element goes into the document, so no event is missed.
          element.onload = element.onerror = event => resolve((event as Event).type);
          // Firefox doesn't even say that it has refused one.
          window.setTimeout(resolve, 2000, 'refused');
          inner.body.append(element);
        });
      },
      FRAME,
      script,
    );

  it('runs and loads nothing of a message, with and without its pictures', async () => {
    await open('Hostile');
    // A script of the page itself, which its policy allows, so a refusal in the frame must have
    // another cause.
    const ourScript = await browser.evaluate(() => document.scripts[0]!.src);
    const end = () => browser.inFrame(FRAME, () => browser.find('p', 'The end of the message'));
    for (const hasPictures of [false, true]) {
      if (hasPictures) await browser.click('a', 'Show Images');
      await end();
      // Showing the pictures may ask for them, and those requests are not the concern here; what
      // counts begins with the next step.
      requests.length = 0;
      await attackWith(attacks(away));
      expect(await loadInFrame(ourScript)).not.toBe('load');
      // Requests and scripts may come late, and an empty list would mean little right after the
      // attack.
      await setTimeout(2000);
      // The message must still be in its frame, not replaced by a page that the markup has led to.
      await end();
      expect(requests).toEqual([]);
      expect(await browser.evaluate(() => 'caught' in window)).toBe(false);
    }
    // Our own pages may come there, but don't run either. Firefox doesn't even go there.
    await attackWith('<meta http-equiv="refresh" content="0;url=/">');
    await setTimeout(5000);
    // Gives "Starting…" both when the frame holds no such element and when our page is there but
    // its script hasn't run. Other words would mean that it has.
    const status = () => document.querySelector('#status')?.textContent ?? 'Starting…';
    expect(await browser.inFrame(FRAME, () => browser.evaluate(status))).toBe('Starting…');
  });

  it('runs and loads nothing of an attached message either, and closes it by a key', async () => {
    requests.length = 0;
    await open('Forwarded');
    await browser.click('.file-attachment-item [aria-label=Preview]');
    const preview = '.attachment-preview-document';
    await browser.inFrame(preview, async () => {
      // The click puts the focus into the frame, so the key is pressed there and has to reach the
      // preview around it.
      await browser.click('p', 'The end of the message');
      await browser.type(KEYS.escape);
    });
    const isOpen = () => browser.evaluate(name => document.querySelector(name) !== null, preview);
    await expect.poll(isOpen).toBe(false);
    expect(requests).toEqual([]);
    expect(await browser.evaluate(() => 'caught' in window)).toBe(false);
  });

  it('shows the mail again to whoever goes on to another page and back', async () => {
    // The mark lives as long as this page does, so a page loaded anew lacks it. `void` keeps the
    // window itself from being the result, which couldn't be handed out of the browser.
    await browser.evaluate(() => void Object.assign(window, { isFormerPage: true }));
    await browser.goTo(`${bed.site}/help/`);
    await browser.find('h1', 'Quenby Help');
    await browser.goBack();
    // Safari shows the former page for a moment, which has lost its hold of the mail.
    const isThereAnew = () =>
      browser
        .evaluate(
          () => 'isFormerPage' in window || !document.querySelector('.thread-list .list-item'),
        )
        .then(
          isMissing => !isMissing,
          () => false,
        );
    // While the browser changes pages, `evaluate` may fail, which counts as not yet there. The 40
    // seconds stay below the limit of 60 for the whole test.
    await expect.poll(isThereAnew, { timeout: 40_000 }).toBe(true);
  });
});
