import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../testing/page-in-process';
import { IDENTITY_ROOTS } from '../config/service-addresses';
import { resolveEnv, rootURLForServer } from '../config/service-root';
import type { ServiceRequest } from './quenby-api-request';

let page: PageInProcess;
let requests: typeof import('./quenby-api-request');
let IdentityStore: typeof import('./stores/identity-store').IdentityStore;

let received: { head: string; headers: Record<string, unknown>; body: string };
let answer: [status: number, body: string];
const service = createServer(async (request, response) => {
  const { method, url, headers } = request;
  received = { head: `${method} ${url}`, headers, body: await text(request) };
  response.writeHead(answer[0]).end(answer[1]);
});

beforeAll(async () => {
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve));
  const { port } = service.address() as AddressInfo;
  Object.assign(IDENTITY_ROOTS, {
    development: `http://127.0.0.1:${port}`,
    staging: 'http://127.0.0.1:9',
  });
  page = await PageInProcess.open({ settings: { env: 'development' } });
  requests = await import('./quenby-api-request');
  ({ IdentityStore } = await import('./stores/identity-store'));
});
beforeEach(() => void (answer = [200, '{"link":"https://a.example/b"}']));
afterAll(async () => {
  service.close();
  await page.close();
  await removePagePrograms();
});

it('asks in the name of whoever is signed in', async () => {
  const page = { key: 'k', html: '<p>' };
  expect(await requests.postStaticPage(page)).toBe('https://a.example/b');
  expect(received).toMatchObject({
    head: 'POST /api/share-static-page',
    headers: { accept: 'application/json', 'content-type': 'application/json' },
    body: '{"key":"k","html":"<p>"}',
  });
  expect(received.headers).not.toHaveProperty('authorization');

  await IdentityStore.saveIdentity({ id: 'i', token: 'secret' });
  await requests.postStaticPage(page);
  expect(received.headers.authorization).toBe('Basic c2VjcmV0Og==');
});

it('uploads a text as a file', async () => {
  await requests.postStaticAsset({ filename: 'a.txt', blob: 'hello' });
  expect(received.headers['content-type']).toMatch(/^multipart\/form-data; boundary=/);
  expect(received.body).toMatch(
    /name="filename"\s+a\.txt\s[^]*name="file"; filename="a\.txt"\s+Content-Type: text\/plain\s+hello\s/,
  );
});

it.each<[string, [number, string], Partial<ServiceRequest>, object]>([
  [
    'a refusal',
    [404, '{"error":"not here"}'],
    { method: 'POST' },
    { statusCode: 404, serverMessage: 'not here', message: 'POST * returned 404 Not Found' },
  ],
  ['a plain refusal', [500, 'oops'], {}, { statusCode: 500, serverMessage: undefined }],
  [
    'an answer that is no JSON',
    [200, 'oops'],
    {},
    { statusCode: undefined, message: expect.stringMatching(/^GET \* returned invalid JSON: /) },
  ],
])('fails for %s', async (_case, given, options, expected) => {
  answer = given;
  const request = requests.makeRequest({ server: 'identity', path: '/x', ...options });
  const error = await request.catch(failure => failure);
  error.message = error.message.replace(`${IDENTITY_ROOTS.development}/x`, '*');
  expect(error.constructor.name).toBe('APIError');
  expect(error).toMatchObject(expected);
});

it('fails when nobody answers, and follows the setting of the environment', async () => {
  page.config.set('env', 'staging');
  const request = requests.makeRequest({ server: 'identity', path: '/x' });
  await expect(request).rejects.toThrow('GET http://127.0.0.1:9/x failed');
  page.config.set('env');
  expect(resolveEnv()).toBe('production');
  expect(() => rootURLForServer('mail' as never)).toThrow('valid `server` value');
});
