/*
 * Starts a real HTTP server on a free port, with a page link answering at it, and talks to it as a
 * foreign program and as a page. `admit` yields a script from which a test reads the pass of a
 * window; that pass then opens `/host/boot`, `/host/call` or the WebSocket. Server, link and
 * `heard` are shared by all tests, so window numbers differ between most of them and what `heard`
 * holds depends on their order.
 */
import { once } from 'node:events';
import { createServer, request, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { folderFiles, pageFiles } from '../folder-files';
import type { PageLink } from '../page-link';
import { createPageLink } from './page-link-server';

let folder: string;
let link: PageLink;
let port: number;
/**
 * Collects the link's log messages as well as the commands of pages, so an empty list means that
 * nothing was logged either.
 */
const heard: unknown[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'page-link-'));
  await mkdir(join(folder, 'static'));
  await mkdir(join(folder, 'packages/tidy'), { recursive: true });
  await writeFile(join(folder, 'static/index.html'), '<title>Quenby</title>');
  await writeFile(join(folder, 'packages/tidy/main.js'), 'tidy()');
  // Lies beside the served folders, where a path that climbs out of `static` would find it.
  await writeFile(join(folder, 'config.json'), '{"secret":true}');

  link = createPageLink({
    pageScript: '/* the page script */',
    contentSecurityPolicy: "script-src 'self'",
    boot: windowId => ({ windowId }) as any,
    log: (...message) => heard.push(message),
  });
  // Files served as `public` need no proof of who asks; those served to `pages` need the cookie
  // that comes with the boot facts.
  link.serve('/', pageFiles(join(folder, 'static')), 'public');
  link.serve('/packages/', folderFiles([join(folder, 'packages')]), 'pages');
  link.onPage('command', (...args) => heard.push(args));
  link.onPageSync('report-error', () => true);
  // Port 0 has the system choose a free port, which is known only once the server listens.
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  link.answerAt(server);
  port = (server.address() as AddressInfo).port;
});

afterAll(async () => {
  await link.close();
  await rm(folder, { recursive: true });
});

/** What any program on this machine can send. */
async function ask(
  path: string,
  options: { method?: string; headers?: Record<string, string>; body?: string } = {},
): Promise<{ status: number; headers: IncomingMessage['headers']; body: string }> {
  const { method = 'GET', headers, body } = options;
  return new Promise((resolve, reject) => {
    const sent = request(
      { port, host: '127.0.0.1', path, method, headers: { Host: 'quenby.localhost', ...headers } },
      async answer => {
        let text = '';
        for await (const chunk of answer) text += chunk;
        resolve({ status: answer.statusCode!, headers: answer.headers, body: text });
      },
    );
    sent.on('error', reject).end(body);
  });
}

/** Reads the pass out of the script, as only the page's own engine can. */
const passOf = (script: string) => /quenbyPagePass = "(.+?)"/.exec(script)![1]!;

interface Talk {
  readonly socket: WebSocket;
  /** The status of a refusal, or 101 when the talk is open. */
  readonly status: number;
  /** What has arrived; nothing of it is ever confirmed. */
  readonly messages: unknown[];
}

function openTalk(pass: string, host = 'quenby.localhost'): Promise<Talk> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/host/talk`, ['quenby', pass], {
    headers: { Host: host },
  });
  const messages: unknown[] = [];
  socket.on('message', data => {
    const [number, ...lines] = String(data).split('\n');
    // A text that begins with "+" is a confirmation. Any other is a frame: its number on the first
    // line, then one JSON message on each line.
    if (!number!.startsWith('+')) messages.push(...lines.map(line => JSON.parse(line)));
  });
  // Without a listener, Node throws an `error` event as an exception, which would fail the run.
  socket.on('error', () => {});
  return new Promise(resolve => {
    const opened = (status = 101) => resolve({ socket, status, messages });
    socket.on('open', () => opened());
    // A refused upgrade is answered with a plain HTTP response, whose status the tests compare.
    socket.on('unexpected-response', (_request, answer) => opened(answer.statusCode));
  });
}

describe('a foreign local program', () => {
  it('gets the public files, with the policy of the pages', async () => {
    const { status, headers, body } = await ask('/?window=default');
    expect([status, body]).toEqual([200, '<title>Quenby</title>']);
    expect(headers['content-security-policy']).toBe("script-src 'self'");
    expect(headers['access-control-allow-origin']).toBeUndefined();
    expect(headers['set-cookie']).toBeUndefined();
  });

  // Each row holds a path, what differs from a plain GET, and the status. Among the paths,
  // `%2e%2e%2f` decodes to `../`, `%E0%A4%A` is cut off and cannot be decoded, and `%00` is a null
  // character. `/host/boot` is not found by GET, but refused by POST without a pass.
  it.each([
    ['/', { headers: { Host: '127.0.0.1' } }, 403],
    ['/', { headers: { Host: 'quenby.localhost.example.com' } }, 403],
    ['/', { method: 'PUT', body: 'x' }, 403],
    ['/', { method: 'OPTIONS', headers: { Origin: 'http://quenby.localhost' } }, 403],
    ['/packages/tidy/main.js', {}, 403],
    ['/packages/tidy/main.js', { headers: { Cookie: 'quenby-page=guess' } }, 403],
    ['/../config.json', {}, 404],
    ['/%2e%2e%2fconfig.json', {}, 404],
    ['/%E0%A4%A', {}, 404],
    ['/index.html%00', {}, 404],
    ['/host/boot', {}, 404],
    ['/host/boot', { method: 'POST' }, 403],
    ['/host/call', { method: 'POST', body: '["report-error",[]]' }, 403],
  ])('is refused at %s with %j', async (path, options, status) => {
    // A window is admitted first, so that the refusals are not merely due to there being none.
    link.admit(1);
    expect((await ask(path, options as object)).status).toBe(status);
  });

  it('is not heard', async () => {
    link.admit(1);
    // A frame with a command, an empty line, then the synchronous call. The command in front must
    // not get through when the call is refused.
    const body = '1\n["send","command",["application:quit"]]\n\n["report-error",[]]';
    const headers = { 'x-quenby-page': '1.guess', Origin: 'http://quenby.localhost' };
    expect((await ask('/host/call', { method: 'POST', headers, body })).status).toBe(403);
    expect(heard).toEqual([]);
  });

  it('cannot open a talk without the secret of a window', async () => {
    const pass = passOf(link.admit(1));
    expect((await openTalk('1.guess')).status).toBe(403);
    // The pass is right and only the host is wrong. The next line shows that the same pass opens
    // the talk under the right host.
    expect((await openTalk(pass, '127.0.0.1')).status).toBe(403);
    expect((await openTalk(pass)).status).toBe(101);
  });
});

describe('a page', () => {
  it('gets the cookie with its boot facts, and with it the files of packages', async () => {
    const headers = { 'x-quenby-page': passOf(link.admit(2)) };
    const boot = await ask('/host/boot', { method: 'POST', headers });
    expect(JSON.parse(boot.body)).toEqual({ windowId: 2 });

    // The first part is the name and value, which is all that a client sends back; the others are
    // rules for the browser.
    const [cookie, ...rules] = boot.headers['set-cookie']![0]!.split('; ');
    expect(rules).toEqual(expect.arrayContaining(['HttpOnly', 'SameSite=Strict']));
    const file = await ask('/packages/tidy/main.js', { headers: { Cookie: cookie! } });
    expect([file.status, file.body]).toEqual([200, 'tidy()']);
  });

  it('loses its secret with the next page load, and with its window', async () => {
    const call = (pass: string) =>
      ask('/host/call', {
        method: 'POST',
        headers: { 'x-quenby-page': pass },
        body: '["report-error",[]]',
      });
    const first = passOf(link.admit(3));
    expect((await call(first)).body).toBe('["answer",true]');
    // Admitting the same window again stands for a new page load: from here on the first pass is
    // refused.
    const second = passOf(link.admit(3));
    expect((await call(first)).status).toBe(403);
    link.dismiss(3);
    expect((await call(second)).status).toBe(403);
  });

  it('gets what was sent before it connected, and once more after a broken connection', async () => {
    const pass = passOf(link.admit(4));
    link.send(4, 'early', [1]);
    link.send(4, 'early', [2]);
    const sent = [
      ['send', 'early', [1]],
      ['send', 'early', [2]],
    ];
    const first = await openTalk(pass);
    await vi.waitFor(() => expect(first.messages).toEqual(sent));
    // Cuts the connection without a closing handshake. This client has confirmed nothing, so both
    // messages must come again to the next talk, which may use the same pass.
    first.socket.terminate();
    const second = await openTalk(pass);
    await vi.waitFor(() => expect(second.messages).toEqual(sent));
  });

  it('that is no window of the client reaches the host only', async () => {
    link.onPage('host:edit', (_windowId, command) => heard.push(command));
    const { socket, messages } = await openTalk(passOf(link.admit(5, 'auxiliary')));
    // Earlier tests may have left entries here, and the comparison below is with the whole list.
    heard.length = 0;
    // The two sends differ only in their channel: `host:edit` has the prefix open to every page
    // with the host's script, `command` has not. The ask shows that a refused request is answered
    // with a failure under its own number, here 1, while a refused send gets no answer.
    const requests = [
      ['send', 'command', ['application:quit']],
      ['send', 'host:edit', ['copy']],
      ['ask', 1, 'command', ['application:quit']],
    ];
    socket.send(['1', ...requests.map(request => JSON.stringify(request))].join('\n'));
    await vi.waitFor(() => expect(messages).toHaveLength(1));
    const message = 'command is only available to Quenby windows.';
    expect(messages[0]).toMatchObject(['failure', 1, { message }]);
    expect(heard).toEqual(['copy']);
  });

  it('takes a changed file at its next load, and an unchanged one from its own store', async () => {
    const script = join(folder, 'static/window.js');
    await writeFile(script, 'old()');
    const tag = (await ask('/window.js')).headers.etag!;
    const again = () => ask('/window.js', { headers: { 'If-None-Match': tag } });
    expect((await again()).status).toBe(304);
    // The new text has 7 characters and the old one 5, so the files differ in size even if both
    // writes get the same time.
    await writeFile(script, 'newer()');
    expect((await again()).body).toBe('newer()');
  });
});
