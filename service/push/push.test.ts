import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { letter } from '../../testing/engine-bed';
import { ServiceBed, type ServicePerson } from '../../testing/service-bed';
import { endsWithSilence, isPushAddress } from './push-messages';

const bed = new ServiceBed({ env: { QUENBY_LOCAL_PUSH: 'yes' } });

/** A browser with its maker's server. */
const browser = createECDH('prime256v1');
const keys = {
  p256dh: browser.generateKeys('base64url'),
  auth: randomBytes(16).toString('base64url'),
};
const received: { headers: object; payload: unknown }[] = [];
let answer = 201;
const pushService = createServer(async (request, response) => {
  const payload = JSON.parse(decrypted(await buffer(request)));
  received.push({ headers: request.headers, payload });
  response.writeHead(answer).end();
});
let endpoint: string;

beforeAll(async () => {
  await once(pushService.listen(0, '127.0.0.1'), 'listening');
  endpoint = `http://127.0.0.1:${(pushService.address() as AddressInfo).port}/push`;
});
afterAll(() => pushService.close());

/** As RFC 8291 has it. */
function decrypted(body: Buffer): string {
  const salt = body.subarray(0, 16);
  const length = body[20]!;
  const sender = body.subarray(21, 21 + length);
  const secret = browser.computeSecret(sender);
  const info = Buffer.concat([Buffer.from('WebPush: info\0'), browser.getPublicKey(), sender]);
  const auth = Buffer.from(keys.auth, 'base64url');
  const input = Buffer.from(hkdfSync('sha256', secret, auth, info, 32));
  const derive = (name: string, size: number) =>
    Buffer.from(hkdfSync('sha256', input, salt, `Content-Encoding: ${name}\0`, size));
  const cipher = createDecipheriv('aes-128-gcm', derive('aes128gcm', 16), derive('nonce', 12));
  const content = body.subarray(21 + length);
  cipher.setAuthTag(content.subarray(-16));
  const text = Buffer.concat([cipher.update(content.subarray(0, -16)), cipher.final()]);
  return text.subarray(0, text.lastIndexOf(2)).toString('utf8');
}

const subscribe = async (as: ServicePerson) =>
  (await bed.ask('POST /v1/push/subscribe', { as, body: { endpoint, keys } })).status;
const news = (subject: string) =>
  letter(subject, { headers: [`Date: ${new Date().toUTCString().replace('GMT', '+0000')}`] });

it('tells the browser of new mail in the inbox, until it has gone', async () => {
  expect((await bed.ask('GET /v1/push/key', { as: bed.ann })).json.key).toMatch(/^[\w-]{87}$/);
  expect([await subscribe(bed.ann), await subscribe(bed.ann)]).toEqual([200, 200]);
  expect(await subscribe(bed.ben)).toBe(409);

  const reader = await bed.stream(bed.ann);
  bed.mail.deliver('ann@example.org', letter('Old'));
  bed.mail.deliver('ann@example.org', news('Read'), 'INBOX', { flags: ['\\Seen'] });
  await reader.object('Message', ({ subject }) => subject === 'Read');
  answer = 410;
  bed.mail.deliver('ann@example.org', news('Lunch'));
  const { threadId, aid } = await reader.object('Message', ({ subject }) => subject === 'Lunch');
  await expect.poll(() => received).toHaveLength(1);
  expect(received).toMatchObject([
    {
      headers: { ttl: '1800', authorization: expect.stringContaining('vapid') },
      payload: {
        ...{ title: 'Ben', body: 'Lunch', tag: `thread-${threadId}`, threadId, accountId: aid },
        ...{ sentAt: expect.any(Number), mustShow: false },
      },
    },
  ]);
  // The browser's maker no longer knows the address, so that it is free for somebody else.
  await expect.poll(() => subscribe(bed.ben)).toBe(200);
  reader.close();
});

it('tells nothing more to a browser whose session has ended', async () => {
  answer = 201;
  const telephone = await bed.signIn(bed.ben);
  await subscribe(telephone);
  expect(await subscribe(bed.ann)).toBe(409);
  await bed.ask('POST /v1/auth/logout', { as: telephone });
  expect(await subscribe(bed.ann)).toBe(200);
});

it.each([
  ['https://push.example.org/x', true],
  ['http://push.example.org/x', false],
  ['https://127.0.0.1/x', false],
  ['https://[::1]/x', false],
  ['https://[::ffff:10.0.0.1]/x', false],
  ['https://192.168.1.1/x', false],
  ['nowhere', false],
])('may send to %s: %s', (address, isAllowed) => {
  expect(isPushAddress(address, { allowsLocalPush: false } as never)).toBe(isAllowed);
});

it.each([
  ['https://web.push.apple.com/QABC', true],
  ['https://push.example.org/web.push.apple.com', false],
])('leaves no message to %s without a notification: %s', (endpoint, expected) => {
  expect(endsWithSilence(endpoint)).toBe(expected);
});
