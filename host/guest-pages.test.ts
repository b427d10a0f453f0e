/*
 * Shows pages of a small local server as guests in a window of a real test host, and compares the
 * news that the outer page receives. Server, display and host are started once; each test gets a
 * new window, into which the bundled module with `GuestPage` is loaded. `visit` then frames an
 * address there and collects events until the one that a test waits for.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import type { GuestNews } from '../app/src/platform/host-requests';
import { startDisplay, type TestDisplay } from '../testing/display';
import { findFreePort } from '../testing/free-port';
import { bundlePageModule } from '../testing/page-module';
import { startTestHost, type TestHost, type TestWindow } from '../testing/test-host';

const SIGN_IN = `<form method="post"></form>
  <script>document.cookie = 'seen=yes'; document.forms[0].submit();</script>`;

/** Refuses to be framed, as pages with a sign-in do. */
const server = createServer((request, response) => {
  const { url, method, headers } = request;
  if (url === '/sign-in') {
    // The form gives one cookie and sending it gives another, so the test can tell which steps
    // kept theirs. Both are marked Lax, which Chromium refuses within another site's page.
    const cookie = `${method === 'GET' ? 'form' : 'session'}=1; HttpOnly; SameSite=Lax`;
    response.setHeader('Set-Cookie', cookie).setHeader('Content-Type', 'text/html');
    if (method === 'POST') response.writeHead(303, { Location: '/account' });
    return void response.end(SIGN_IN);
  }
  if (url === '/account') {
    response.setHeader('Content-Type', 'text/html');
    // Logs the cookies that the server received, so they reach the test as a `says` event.
    return void response.end(`<script>console.log('came with ${headers.cookie}')</script>`);
  }
  const status = request.url === '/missing' ? 404 : 200;
  // Either of the first two refusals would keep the page out of a frame, so both have to be dealt
  // with before it shows.
  response.writeHead(status, {
    'Content-Type': 'text/html',
    'X-Frame-Options': 'DENY',
    'Content-Security-Policy': "img-src 'none'; frame-ancestors 'none'",
  });
  response.end(`<!doctype html><title>Guest</title>
    <a target="_blank" href="/other">Other</a>
    <script>
      let outside = 'reached';
      try { parent.parent.document.title } catch { outside = 'closed' }
      localStorage.visits = Number(localStorage.visits ?? 0) + 1;
      console.log(outside, localStorage.visits, typeof quenbyHost);
      window.open('https://example.org/popup');
      document.querySelector('a').click();
    </script>`);
});

let site: string;
let display: TestDisplay;
let test: TestHost;
let shown: TestWindow;

beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  display = await startDisplay();
  test = await startTestHost(display.name);
});
beforeEach(async () => {
  shown = await test.open();
  shown.window.show();
  await shown.page.evaluate(await bundlePageModule('app/src/platform/guest-page.ts'));
});
// The host stops before the display on which its windows lie.
afterAll(async () => {
  await test.stop();
  await display.stop();
  server.close();
});

/** What the page hears of a guest until it has loaded, or could not. */
function visit(
  address: string,
  isLast = ({ type }: GuestNews) => type === 'finished',
): Promise<GuestNews[]> {
  // `isLast` is inserted as source text and runs in the page, so it can use nothing but its
  // argument. The address goes in as JSON, which makes it a quoted string there.
  return shown.page.evaluate(`new Promise((resolve, reject) => {
    const news = [];
    const holder = document.createElement('iframe');
    document.body.append(holder);
    const guest = new tested.GuestPage(holder, event => {
      news.push(event);
      if ((${isLast})(event)) resolve(news);
    });
    guest.show(${JSON.stringify(address)}).catch(reject);
  })`);
}

it('shows a page that sees nothing of ours, and tells what it does', async () => {
  const news = await visit(`${site}/`);
  // `closed` means that reaching for the outermost document threw, `1` that the storage was empty
  // before, and `undefined` that `quenbyHost` doesn't exist for the guest.
  expect(news).toEqual(
    expect.arrayContaining([
      { type: 'navigated', url: `${site}/`, status: 200 },
      { type: 'says', text: 'closed 1 undefined' },
      { type: 'opens', url: 'https://example.org/popup' },
      { type: 'opens', url: `${site}/other` },
    ]),
  );
  // Both the popup and the click on the `_blank` link were only told, and opened no window.
  expect(test.host.windows).toHaveLength(1);
  shown.window.destroy();
});

it('lets people sign in, for as long as the page is there', async () => {
  // The sign-in page logs nothing, so the first `says` comes from `/account`, at the end of the
  // way.
  const news = await visit(`${site}/sign-in`, ({ type }) => type === 'says');
  const said = news.flatMap(event => (event.type === 'says' ? event.text : []));
  // Whatever was set within the same moment comes in any order.
  const cookies = said.map(text => text.replace('came with ', '').split('; ').sort());
  expect(cookies).toEqual([['form=1', 'seen=yes', 'session=1']]);
  const pages = news.flatMap(event => (event.type === 'navigated' ? event.url : []));
  // The page that `letIn` puts in the place of the 303, to hand over the session cookie, must not
  // appear as a visit.
  expect(pages).toEqual([`${site}/sign-in`, `${site}/account`]);
});

it('tells why a page cannot be shown', async () => {
  const missing = await visit(`${site}/missing`);
  // An answer with an error status is still a page, so it counts as navigated and not as failed.
  expect(missing).toContainEqual({ type: 'navigated', url: `${site}/missing`, status: 404 });
  // Nothing listens on a port that was just found free, so the connection is refused.
  const url = `http://127.0.0.1:${await findFreePort()}/`;
  const [failure] = await visit(url);
  expect(failure).toEqual({ type: 'failed', url, reason: 'ConnectionRefused' });
  const [refusal] = await visit('http://quenby.localhost/');
  expect(refusal).toMatchObject({ type: 'failed', reason: 'AccessDenied' });
});
