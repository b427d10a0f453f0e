import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { ServiceBed } from '../testing/service-bed';

const bed = new ServiceBed();
const png = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3]);

function pictureForm(content: Uint8Array<ArrayBuffer>): FormData {
  const form = new FormData();
  form.set('filename', 'me.png');
  form.set('file', new Blob([content]), 'me.png');
  return form;
}

it('shows pictures of signatures to everybody, and nothing else', async () => {
  const save = (content: Uint8Array<ArrayBuffer>) =>
    bed.ask('POST /api/save-public-asset', { as: bed.ann, body: pictureForm(content) });
  const links = [(await save(png)).json.link, (await save(png)).json.link];
  expect(links[0]).not.toBe(links[1]);
  const response = await fetch(links[0]);
  expect(response.headers.get('content-type')).toBe('image/png');
  expect(new Uint8Array(await response.arrayBuffer())).toEqual(png);

  expect((await save(new TextEncoder().encode('<svg onload="x">'))).status).toBe(415);
  const large = new Uint8Array(1_000_001);
  large.set(png);
  expect((await save(large)).status).toBe(413);
});

it('shows a shared page to whoever has its link, without letting it do anything', async () => {
  const share = async (key: string, html: string, as = bed.ann) =>
    (await bed.ask('POST /api/share-static-page', { as, body: { key, html } })).json.link;
  const link = await share('plan', '<script>first</script>');
  expect(await share('plan', '<script>second</script>')).toBe(link);
  expect(await share('plan', 'of Ben', bed.ben)).not.toBe(link);
  const response = await fetch(link);
  expect(await response.text()).toBe('<script>second</script>');
  expect(response.headers.get('content-security-policy')).toMatch(/^sandbox; default-src 'none';/);
});

it('remembers who wants the newsletter', async () => {
  const path = '/api/newsletter/first-account/ann%40example.org?name=Ann';
  const statuses = [];
  for (const method of ['GET', 'POST', 'GET', 'DELETE', 'GET']) {
    statuses.push((await bed.ask(`${method} ${path}`, { as: bed.ann })).json.status);
  }
  const end = ['Unsubscribed', 'Unsubscribed'];
  expect(statuses).toEqual(['Never Subscribed', 'Subscribed', 'Subscribed', ...end]);
});

it('lets an engine rest when its person wants that', async () => {
  const path = `/v1/accounts/${await bed.mailboxOf(bed.ann)}/always-on`;
  const change = await bed.ask(`PUT ${path}`, { as: bed.ann, body: { enabled: false } });
  expect(change).toEqual({ status: 200, json: { alwaysOn: false } });
  const { json } = await bed.ask('GET /v1/accounts', { as: bed.ann });
  expect(json).toMatchObject([{ alwaysOn: false }]);
});

it('has grammar checked by the server that it was told of', async () => {
  const check = () =>
    bed.ask('POST /api/grammar/check', {
      as: bed.ann,
      body: { messageId: 'm', text: 'He go', language: 'en-US' },
    });
  expect((await check()).status).toBe(501);
  let asked = '';
  const server = createServer(async (request, response) => {
    asked = `${request.url} ${await text(request)}`;
    response.end('{"software":{},"matches":[{"offset":3,"length":2}]}');
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  await bed.stop();
  await bed.start(['--grammar', `http://127.0.0.1:${(server.address() as AddressInfo).port}`]);
  const answer = { status: 200, json: { matches: [{ offset: 3, length: 2 }] } };
  expect(await check()).toEqual(answer);
  expect(asked).toBe('/v2/check text=He+go&language=en-US');
  server.close();
  expect((await check()).status).toBe(502);
});
