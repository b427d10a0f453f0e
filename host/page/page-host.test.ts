/*
 * Drives the page's end of the host in a real window on a test display. Scripts go into the page
 * as text through `page.evaluate`, while handlers registered on the host note what arrives in
 * `heard`. One window serves nearly all tests in turn, so a reload or crash in one of them leaves
 * its new page to the next. Handlers stay registered throughout; only `heard` starts afresh for
 * each test.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../../testing/display';
import { startTestHost, type TestHost } from '../../testing/test-host';
import { loadedPageOf } from '../../testing/window-page';
import type { ChromiumPage } from '../chromium-page';
import type { HostWindow } from '../contract';

let display: TestDisplay;
let test: TestHost;
/**
 * The window as the host sees it. Inside the evaluated strings the same name means the page's own
 * global.
 */
let window: HostWindow;
let page: ChromiumPage;
let heard: unknown[] = [];

beforeAll(async () => {
  display = await startDisplay();
  test = await startTestHost(display.name);
  // Keeps the first argument alone, so the large texts sent beside it do not end up in the
  // comparison.
  test.host.onPage('note', (_window, ...args) => void heard.push(args[0]));
  // Answers with the list of its arguments, which also makes it a plain round trip for tests that
  // only need to wait.
  test.host.onPage('repeat', async (_window, ...args) => args);
  test.host.onPage('fail', () => {
    throw Object.assign(new Error('no such file'), { code: 'ENOENT' });
  });
  // Writes into the same list as `note`, so that synchronous and other messages can be compared in
  // one order.
  test.host.onPageSync('note-now', (_window, ...args) => {
    heard.push(args[0]);
    return args;
  });
  window = test.host.createWindow({
    width: 500,
    height: 300,
    windowKey: 'default',
    loadSettings: { windowType: 'default' },
  });
  page = await loadedPageOf(window);
});
// The handlers look the variable up at each call, so they write into the new array.
beforeEach(() => void (heard = []));
// Both may still be unset if the start itself failed.
afterAll(async () => {
  await test?.stop();
  await display?.stop();
});

describe('the host in a page', () => {
  it('is complete before the first script of the page, also after a reload', async () => {
    const heading = `document.querySelector('h1').textContent`;
    expect(await page.evaluate(heading)).toBe('{"windowType":"default"}');

    window.loadSettings = { windowType: 'composer' };
    // A mark on the old global object, which a reload replaces. Without it the old document, long
    // complete, would satisfy the wait below at once.
    await page.evaluate('void (window.isOld = true)');
    window.reload();
    const isNew = '!window.isOld && document.readyState === "complete"';
    await vi.waitUntil(() => page.evaluate(isNew), { timeout: 10_000 });
    expect(await page.evaluate(heading)).toBe('{"windowType":"composer"}');
  });

  it('is back after the process of the page has ended', async () => {
    // Listened for before the crash is caused, so that the event cannot be missed.
    const gone = new Promise(resolve => window.once('page-gone', resolve));
    page.tell('Page.crash');
    expect(await gone).toBe('crashed');
    window.reload();
    // Replaces the shared variable, since the later tests go on with this page.
    page = await loadedPageOf(window);
    expect(await page.evaluate(`quenbyHost.invoke('repeat', 'here')`)).toEqual(['here']);
  });

  it('keeps the order of all that a page sends, whatever its size and form', async () => {
    // Without care a synchronous call overtakes large messages by seconds.
    await page.evaluate(`(async () => {
      const large = 'x'.repeat(1_000_000);
      for (let round = 0; round < 5; round++) {
        quenbyHost.send('note', round + ' large', large);
        quenbyHost.send('note', round + ' small');
        void quenbyHost.invoke('note', round + ' request', large);
        quenbyHost.sendSync('note-now', round + ' synchronous');
        quenbyHost.send('note', round + ' after');
      }
      await quenbyHost.invoke('note', 'end');
    })()`);
    // Five rounds of five forms give 25 entries, from `0 large` to `4 after`. The awaited `end`
    // comes last, so its answer means that all of them have been heard.
    const forms = ['large', 'small', 'request', 'synchronous', 'after'];
    const rounds = [0, 1, 2, 3, 4].flatMap(round => forms.map(form => `${round} ${form}`));
    expect(heard).toEqual([...rounds, 'end']);
  });

  // Each text is the beginning of a call, which the script below completes with the same three
  // arguments.
  it.each(['sendSync("note-now",', 'await invoke("repeat",'])(
    '%s …) gives copies, with absent values and bytes',
    async call => {
      const answer = page.evaluate(`(async ({ sendSync, invoke }) => {
        const [first, absent, bytes] = ${call} { a: 1 }, undefined, new Uint8Array([1, 200]));
        return [first, absent === undefined, bytes instanceof Uint8Array, ...bytes];
      })(quenbyHost)`);
      expect(await answer).toEqual([{ a: 1 }, true, true, 1, 200]);
    },
  );

  it('passes failures on with their fields', async () => {
    const answer = page.evaluate(
      `quenbyHost.invoke('fail').catch(error => [error instanceof Error, error.message, error.code])`,
    );
    expect(await answer).toEqual([true, 'no such file', 'ENOENT']);
  });

  it('hands messages to every listener in order until they end their subscription', async () => {
    // The first listener ends its subscription while `a` is being handed out. The others must
    // still get `a`, and the one that throws must not keep it from the last.
    await page.evaluate(`void (() => {
      window.told = [];
      const end = quenbyHost.on('tell', text => { told.push('once ' + text); end(); });
      quenbyHost.on('tell', () => { throw new Error('a faulty listener') });
      quenbyHost.on('tell', text => told.push(text));
    })()`);
    for (const text of ['a', 'b', 'c']) window.send('tell', text);
    // The answer comes behind the three messages, so they have been handled once it is there.
    await page.evaluate(`quenbyHost.invoke('repeat')`);
    expect(await page.evaluate('told')).toEqual(['once a', 'a', 'b', 'c']);
  });

  it('gets the answer to a query at once, however much engine output waits', async () => {
    const lines = Array.from({ length: 100 }, () => 'x'.repeat(1000));
    // All 200 batches, of 100,000 characters each, are sent before the handler returns, so its
    // answer is the last thing to be given out.
    test.host.onPage('database:query', () => {
      for (let batch = 0; batch < 200; batch++) window.send('lines', lines);
    });
    const [atQuery, atRequest] = await page.evaluate<[number, number]>(`(async () => {
      let batches = 0;
      quenbyHost.on('lines', () => batches++);
      await quenbyHost.invoke('database:query');
      const atQuery = batches;
      await quenbyHost.invoke('repeat');
      return [atQuery, batches];
    })()`);
    // The answer to the query has passed most of the 200 batches, while that to an ordinary
    // request waits its turn behind them all.
    expect(atQuery).toBeLessThan(50);
    expect(atRequest).toBe(200);
  });

  it('asks every callback before the page goes, and lets its last messages arrive', async () => {
    // A window of its own, because this test closes it.
    const draft = test.host.createWindow({
      width: 300,
      height: 200,
      windowKey: 'draft',
      loadSettings: {},
    });
    const draftPage = await loadedPageOf(draft);
    // One callback for each way to finish: a result other than `false` counts as done, so does an
    // error, and `false` means that `done` is called later, here after 100 ms.
    await draftPage.evaluate(`void (() => {
      quenbyHost.onPrepareUnload(() => true);
      quenbyHost.onPrepareUnload(() => { throw new Error('a faulty callback') });
      quenbyHost.onPrepareUnload(done => {
        setTimeout(() => {
          quenbyHost.send('note', 'saved');
          done();
        }, 100);
        return false;
      });
    })()`);
    draft.once('closed', () => heard.push('closed'));
    draft.close();
    await vi.waitUntil(() => draft.isDestroyed);
    expect(heard).toEqual(['saved', 'closed']);
  });

  it('cannot be reached from a frame, not even one of our own origin', async () => {
    // The frame shares the page's origin, so that only its not being the top window can keep the
    // host out.
    const seen = await page.evaluate(`(async () => {
      const frame = document.createElement('iframe');
      frame.src = '/';
      document.body.append(frame);
      await new Promise(done => frame.onload = done);
      return 'quenbyHost' in frame.contentWindow;
    })()`);
    expect(seen).toBe(false);
  });
});
