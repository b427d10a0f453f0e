/*
 * Runs AutoUpdateManager with the Linux updater against a local HTTPS server and real files in a
 * temporary folder. A test sets what the server answers, starts a manager, triggers a look and
 * waits for the state it leads to. Then it compares the AppImage on disk, the files beside it and
 * the addresses requested. The AppImages are small shell scripts, so a replaced program can really
 * be started. Server and certificate serve all tests, while folder, environment and request list
 * are new for each.
 */
import { createHash } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, globalAgent, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { makeCertificate } from '../../../../testing/mail-server/certificate';
import { AutoUpdateManager, type UpdateState } from './autoupdate-manager';
import { compareVersions } from './compare-versions';

/** Says that it runs, in the place of a whole program. */
const program = (name: string) => `#!/bin/sh\necho "${name}" >> "$(dirname "$0")/started"\n`;
const digestOf = (text: string) => createHash('sha256').update(text).digest('hex');

let certificateFolder: string;
let server: Server;
let origin: string;
/**
 * Looked up anew for each request, so a test can change the server's behaviour between two looks
 * or while one is under way.
 */
let answer: (request: IncomingMessage, response: ServerResponse) => void;
let requests: (string | undefined)[];
let folder: string;
let appImage: string;

beforeAll(async () => {
  certificateFolder = mkdtempSync(join(tmpdir(), 'quenby-certificate-'));
  const files = makeCertificate(certificateFolder);
  const cert = readFileSync(files.certificate);
  server = createServer({ cert, key: readFileSync(files.key) }, (request, response) => {
    requests.push(request.url);
    answer(request, response);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Listening on port 0 lets the system choose a free one, so the address is known only from here
  // on.
  origin = `https://localhost:${(server.address() as AddressInfo).port}`;
  // openSecurely names no agent of its own, so its requests go through this one and accept the
  // test's certificate.
  globalAgent.options.ca = cert;
});
afterAll(() => {
  delete globalAgent.options.ca;
  server.close();
  // close() only stops new connections; one still in use would keep the server open.
  server.closeAllConnections();
  rmSync(certificateFolder, { recursive: true });
});
beforeEach(() => {
  requests = [];
  folder = mkdtempSync(join(tmpdir(), 'quenby-update-'));
  // Serves as both APPDIR and resource path. It has to exist, or ownAppImage takes the program for
  // one without an AppImage.
  mkdirSync(join(folder, 'mount'));
  appImage = join(folder, 'Quenby.AppImage');
  writeFileSync(appImage, program('old'));
  chmodSync(appImage, 0o755);
  // The manager reads this in its constructor, so it must be set before start(). The final slash
  // is cut off there, which gives one slash before "linux/latest.json".
  vi.stubEnv('QUENBY_UPDATE_FEED', `${origin}/`);
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const filesBeside = () => readdirSync(folder).filter(name => name.includes('.update-'));
/**
 * The digest is in capitals on purpose: the updater has to put it in lower case before it
 * compares.
 */
const manifest = (content: string, fields: object = {}) => ({
  ...{ version: '0.2.0', url: `${origin}/new`, sha256: digestOf(content).toUpperCase() },
  ...fields,
});

/** Serves a manifest and a program. */
const serve = (release: object, content = program('new')) => {
  answer = ({ url }, response) =>
    void response.end(url === '/new' ? content : JSON.stringify(release));
};

/** The program as started from its AppImage. */
async function start(environment: NodeJS.ProcessEnv = {}) {
  // A real emitter, because the updater waits for "will-exit" with once() and a test has to be
  // able to send it.
  const host = Object.assign(new EventEmitter(), {
    quit: vi.fn(),
    shell: { openExternal: vi.fn(async () => {}) },
  });
  const announce = vi.fn();
  const manager = new AutoUpdateManager({
    host: host as never,
    announce,
    version: '0.1.0-abc123',
    resourcePath: join(folder, 'mount'),
    config: { get: () => 'production' },
    environment: { APPIMAGE: appImage, APPDIR: join(folder, 'mount'), ...environment },
  });
  const states: UpdateState[] = [];
  manager.on('state-changed', state => states.push(state));
  // The manager attaches its listeners in a timer of 0 ms. Until then its state is "unsupported",
  // and "idle" is the first change recorded.
  await new Promise(resolve => setTimeout(resolve, 5));
  const check = async (end: UpdateState) => {
    manager.check();
    await vi.waitFor(() => expect(manager.getState()).toBe(end));
  };
  return { host, manager, announce, states, check };
}

it('offers a newer release once it is verified, puts it in place and starts it', async () => {
  serve(manifest(program('new')));
  const { host, manager, announce, states, check } = await start();
  await check('update-available');
  // "checking" is set twice, by check() and by the updater's event, but setState passes on only
  // real changes.
  expect(states).toEqual(['idle', 'checking', 'downloading', 'update-available']);
  const release = { releaseVersion: '0.2.0', releaseNotes: null };
  expect(announce).toHaveBeenCalledExactlyOnceWith(release);
  expect(readFileSync(appImage, 'utf8')).toBe(program('old'));

  expect(manager.install()).toBe(true);
  expect(host.quit).toHaveBeenCalled();
  expect([readFileSync(appImage, 'utf8'), filesBeside()]).toEqual([program('new'), []]);
  // The new program starts only now, not within install(). It writes its name from a process of
  // its own, hence the waiting.
  host.emit('will-exit');
  const started = () => readFileSync(join(folder, 'started'), 'utf8');
  await vi.waitFor(() => expect(started()).toBe('new\n'));
  // The first call has used up the waiting release, so there is nothing left to rename.
  expect(manager.install()).toBe(false);
});

it('does not fetch a release again that waits already, and drops it for the next', async () => {
  serve(manifest(program('new')));
  const { manager, check } = await start();
  await check('update-available');
  await check('update-available');
  expect(requests.filter(url => url === '/new')).toHaveLength(1);

  const next = program('next');
  let finish = () => {};
  answer = ({ url }, response) => {
    if (url !== '/new')
      return void response.end(JSON.stringify(manifest(next, { version: '0.3' })));
    // Holds the download open after five characters. By then the look has already dropped the
    // older release, so install() has nothing to offer, although a file lies there.
    response.write(next.slice(0, 5));
    finish = () => response.end(next.slice(5));
  };
  await check('downloading');
  // "downloading" is announced before the request goes out. Once the server has counted it, finish
  // belongs to this response.
  await vi.waitFor(() => expect(requests.filter(url => url === '/new')).toHaveLength(2));
  expect(manager.install()).toBe(false);
  expect(readFileSync(appImage, 'utf8')).toBe(program('old'));
  finish();
  await vi.waitFor(() => expect(manager.getState()).toBe('update-available'));
  manager.install();
  expect(readFileSync(appImage, 'utf8')).toBe(next);
});

it('goes on offering a release when the next look fails', async () => {
  serve(manifest(program('new')));
  const { manager, check } = await start();
  await check('update-available');
  answer = (_request, response) => response.writeHead(502).end();
  // The check helper would not wait here: with a release ready, the state is back at
  // "update-available" before check() returns. Only the logged error shows that the look has
  // ended.
  manager.check();
  await vi.waitFor(() => expect(console.error).toHaveBeenCalled());
  expect(manager.getState()).toBe('update-available');
  expect(manager.install()).toBe(true);
});

const redirect = (response: ServerResponse, location: string) =>
  response.writeHead(302, { location }).end();

// The second column is part of the error message, so a case cannot pass by failing for another
// reason. Endless redirects stop at the fourth answer: three are followed, the next one throws.
it.each<[string, string, typeof answer]>([
  [
    'one wrong digit',
    'sha256 mismatch',
    ({ url }, response) => {
      // The file arrives whole, and its digest differs from the promised one in the first digit
      // alone.
      const sha256 = digestOf('old').replace(/^./, digit => (digit === '0' ? '1' : '0'));
      response.end(url === '/new' ? 'old' : JSON.stringify(manifest('', { sha256 })));
    },
  ],
  [
    'a redirect to http',
    'do not come from http:',
    ({ url }, response) =>
      url === '/new'
        ? redirect(response, 'http://127.0.0.1:9/new')
        : response.end(JSON.stringify(manifest('x'))),
  ],
  [
    'a program offered over http',
    'do not come from http:',
    (_request, response) =>
      response.end(JSON.stringify(manifest('x', { url: 'http://127.0.0.1:9/new' }))),
  ],
  [
    'a download that breaks off',
    'aborted',
    ({ url }, response) => {
      if (url !== '/new') return void response.end(JSON.stringify(manifest('x')));
      // Promises 1000 bytes and sends one, so the break cannot pass for a regular end.
      response.writeHead(200, { 'content-length': 1000 }).write('x');
      setTimeout(() => response.destroy(), 50);
    },
  ],
  ['a server without releases', 'HTTP 404', (_request, response) => response.writeHead(404).end()],
  ['redirects without end', 'too many', ({ url }, response) => redirect(response, url!)],
  ['a web page', 'not valid JSON', (_request, response) => response.end('<html>')],
  ['an empty manifest', 'is missing version', (_request, response) => response.end('{}')],
])('leaves the program alone after %s', async (_case, message, respond) => {
  answer = respond;
  const { manager, check } = await start();
  await check('error');
  expect(console.error).toHaveBeenCalledWith('Autoupdate: error', expect.stringContaining(message));
  expect(manager.install()).toBe(false);
  // Also covers the downloads that had begun: their partial or wrong file must be gone again.
  expect([readFileSync(appImage, 'utf8'), filesBeside()]).toEqual([program('old'), []]);
});

it('sends the person to the web when the program cannot be replaced', async () => {
  serve(manifest(program('new')));
  // The folder "elsewhere" does not exist, so the check for write access fails. Updates still
  // count as supported, since only APPDIR has to exist.
  const gone = join(folder, 'elsewhere', 'Quenby.AppImage');
  const { host, manager, announce, check } = await start({ APPIMAGE: gone });
  await check('update-available');
  expect(announce.mock.calls[0]![0].releaseNotes).toBe('manual-download');
  expect(manager.install()).toBe(false);
  // The page is the feed address with "/linux/latest.json" replaced by "/".
  expect(host.shell.openExternal).toHaveBeenCalledWith(`${origin}/`);
  expect([host.quit.mock.calls.length, requests.includes('/new')]).toEqual([0, false]);
});

it('removes what an earlier program has left', async () => {
  // The ending is read as a process number. This one is higher than Linux gives out, so its owner
  // counts as ended.
  const leftover = join(folder, '.Quenby.AppImage.update-999999999');
  writeFileSync(leftover, 'x');
  serve(manifest(program('new')));
  await (await start()).check('update-available');
  // The one file left is the new download, named after the process of this test.
  expect([existsSync(leftover), filesBeside().length]).toEqual([false, 1]);
});

it.each([
  ['not started from an AppImage', { APPIMAGE: undefined }],
  ["started from another program's AppImage", { APPDIR: process.cwd() }],
  ['in a snap', { SNAP: '/snap/quenby' }],
])('never updates a program that is %s', async (_case, environment) => {
  const { manager } = await start(environment);
  manager.check();
  // No request at all may go out: the manager stops before it asks the updater to look.
  expect([manager.getState(), manager.install(), requests]).toEqual(['unsupported', false, []]);
});

// Parts compare as numbers: 10 is more than 9, though as text it would come first. "beta" has no
// number and counts as 0, which is less than 1.
it.each([
  ['1.10.0', '1.9.9', 1],
  ['1.2', '1.2.0', 0],
  ['1.2.3-beta', '1.2.3', 0],
  ['1.beta', '1.1', -1],
])('compares %s with %s: %i', (a, b, expected) => {
  // Written as a subtraction because -0 would not equal 0 here.
  expect([compareVersions(a, b), compareVersions(b, a)]).toEqual([expected, 0 - expected]);
});
