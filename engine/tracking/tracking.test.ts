import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { engineAccount, startEngine, type TestEngine } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';
import type { MessageJSON } from '../model-json';

const SOON = { timeout: 15_000 };
const bed = new EngineBed();
const account = () => engineAccount(bed.server);

/** The hosted service, as far as the engine speaks with it. */
let status: number;
let asked: string[];
let results: ServerResponse | undefined;
const service = createServer((request, response) => {
  const authorized = request.headers.authorization === `Basic ${btoa('secret:')}`;
  let body = '';
  request.on('data', piece => (body += piece));
  request.on('end', () => {
    asked.push(`${request.method} ${request.url} ${body}`);
    response.writeHead(authorized ? status : 401);
    if (request.method === 'POST') return void response.end('{}');
    results = response;
    response.write('\n');
  });
});
let engine: TestEngine;

async function start(): Promise<void> {
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const options = { configDir: bed.configDir, account: account() };
  engine = await startEngine({ ...options, service: { address, token: 'secret' } });
  await engine.waitForObject('Folder');
}

beforeEach(async () => {
  [status, asked, results] = [200, [], undefined];
  service.listen(0, '127.0.0.1');
  await once(service, 'listening');
  await start();
});
afterEach(async () => {
  await engine.kill('SIGKILL');
  service.closeAllConnections();
  service.close();
});

const value = { open_count: 0, open_data: [], tracking_token: 'abc' };
async function send(): Promise<void> {
  const metadata = [{ pluginId: 'open-tracking', v: 2, value, __cls: 'PluginMetadata' }];
  const draft = clientDraft(account().id, { body: 'Plain' });
  await engine.perform('SyncbackDraftTask', { draft });
  const perRecipientBodies = { self: 'Plain', 'ben@example.org': 'Marked' };
  await engine.perform('SendDraftTask', { draft: { ...draft, metadata }, perRecipientBodies });
}
const sentText = () => bed.server.received.map(({ message }) => message.toString()).join();
const marks = () =>
  bed
    .stored<MessageJSON>('Message')
    .flatMap(({ metadata }) => metadata)
    .filter(item => item.value !== null);

it('tells the service of the marks first, and brings home what it has counted', async () => {
  await send();
  expect(sentText()).toContain('Marked');
  const [{ id, hMsgId }] = bed.stored<MessageJSON>('Message');
  const about = { objectType: 'message', headerMessageId: hMsgId, recipients: ['ben@example.org'] };
  const address = `/metadata/${account().id}/${id}/open-tracking`;
  expect(asked).toContain(`POST ${address} ${JSON.stringify({ ...about, version: 2, value })}`);

  const counted = { ...value, open_count: 1 };
  const attributes = { aid: account().id, object_id: id, object_type: 'message', v: 3 };
  const own = { ...attributes, plugin_id: 'open-tracking', value: counted };
  const foreign = { ...own, plugin_id: 'send-later', value: { expiration: 1 } };
  for (const [cursor, result] of [own, foreign].entries()) {
    results!.write(`${JSON.stringify({ cursor: `c${cursor}`, attributes: result })}\n\n`);
  }
  await expect.poll(marks, SOON).toMatchObject([{ pluginId: 'open-tracking', value: counted }]);
  const goesOn = `GET /deltas/${account().id}/streaming?cursor=c1&p=desktop&address=ann%40example.org `;
  expect(asked).not.toContain(goesOn);
  results!.end();
  await expect.poll(() => asked, SOON).toContain(goesOn);
}, 40_000);

it('sends without marks what the service does not know', async () => {
  status = 500;
  await send();
  expect(sentText()).toContain('Plain');
  expect(sentText()).not.toContain('Marked');
  expect(marks()).toEqual([]);
}, 40_000);
