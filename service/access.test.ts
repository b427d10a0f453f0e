import { once } from 'node:events';
import { request, type IncomingMessage } from 'node:http';
import { expect, it } from 'vitest';
import { authorization, ServiceBed, type ServicePerson } from '../testing/service-bed';
import type { Route } from './http/route';
import { routes } from './routes';

const bed = new ServiceBed();

/** Whoever reaches these has another right than a session, or needs none. */
const FOR_ANYBODY = /^\/(first|oauth|portal|o|link|api\/(pictures|pages))\/|^\/v1\/auth\/oauth$/;

/** Pictures in pages are asked for without a header: their address carries the right. */
const isFile = ({ method, path }: Route) => method === 'GET' && path.includes('/files/');

const closed = routes.filter(route => !FOR_ANYBODY.test(route.path) && !isFile(route));
const lines = (some: typeof routes) => some.map(({ method, path }) => [`${method} ${path}`]);
const filled = (line: string, mailbox: string) =>
  line.replace(':mailbox', mailbox).replace(/:\w+/g, 'x');

it.each(lines(closed))('%s needs a session, and does not let the browser ask', async line => {
  const response = await bed.request(filled(line, await bed.mailboxOf(bed.ann)));
  expect([response.status, response.headers.get('www-authenticate')]).toEqual([401, null]);
  expect(await response.json()).toEqual({ error: expect.any(String) });
});

it.each(lines(closed.filter(({ path }) => path.includes(':mailbox'))))(
  "%s reaches nobody else's mailbox",
  async line => {
    const { status } = await bed.ask(filled(line, await bed.mailboxOf(bed.ann)), { as: bed.ben });
    expect(status).toBe(404);
  },
);

it("reads nobody else's files", async () => {
  const path = `/mail/${await bed.mailboxOf(bed.ann)}/files/local-1234/plan.txt`;
  const put = await bed.ask(`PUT ${path}`, { as: bed.ann, body: 'a secret' });
  expect(put.status).toBe(200);
  const answerFor = async (as: ServicePerson) => {
    const { token } = (await bed.ask('GET /v1/auth/file-token', { as })).json;
    return (await bed.request(`GET ${path}?ft=${token}`)).text();
  };
  expect(await answerFor(bed.ann)).toBe('a secret');
  expect(await answerFor(bed.ben)).not.toContain('secret');
  expect((await bed.request(`GET ${path}`)).status).toBe(403);
});

it("adds nobody else's mailbox", async () => {
  for (const id of [1, 2]) {
    await bed.ask('POST /v1/mailboxes/available', { as: bed.ben, body: { id } });
  }
  const { json } = await bed.ask('GET /v1/accounts', { as: bed.ben });
  expect(json).toMatchObject([{ emailAddress: 'ben@example.org' }]);
});

it.each(['POST /mail/:mailbox/tasks', 'PUT /v1/mailrules/x'])(
  '%s does nothing for somebody who was signed out while they sent it',
  async line => {
    const stolen = await bed.signIn(bed.ben);
    const [method, path = ''] = filled(line, await bed.mailboxOf(stolen)).split(' ');
    // By its answer to this the service shows that it has begun with the request.
    const headers = { ...authorization(stolen), 'Content-Length': 2, Expect: '100-continue' };
    const sending = request(`${bed.site}${path}`, { method, headers });
    const answer = once(sending, 'response');
    sending.flushHeaders();
    await once(sending, 'continue');
    await bed.ask('POST /v1/auth/logout', { as: stolen });
    sending.end('{}');
    const [{ statusCode }] = (await answer) as [IncomingMessage];
    expect(statusCode).toBe(401);
  },
);

it('shows everybody the pictures in signatures', async () => {
  const response = await bed.request('GET /signature-assets/fb.gif');
  expect([response.status, response.headers.get('content-type')]).toEqual([200, 'image/gif']);
});

it('takes no path for the name of another host', async () => {
  const response = await bed.request('GET //example.org/portal/mail');
  expect(response.status).toBe(404);
});
