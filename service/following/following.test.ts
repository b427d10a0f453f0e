/*
 * Tests what follows people from device to device: their settings, their mail rules, and what the
 * service itself does with both. Clients pass back a cursor or a version to get only the news, or
 * to have a change refused that was made from an old state. All tests use the same bed, so the
 * settings and rules of one are still there in the next.
 */
import { expect, it } from 'vitest';
import { letter } from '../../testing/engine-bed';
import { logIn } from '../../testing/mail-server/log-in';
import { ServiceBed, type ServicePerson } from '../../testing/service-bed';

const bed = new ServiceBed();
const keys = async (as: ServicePerson, since?: string) =>
  (await bed.ask(`GET /v1/settings/keys${since === undefined ? '' : `?since=${since}`}`, { as }))
    .json;
/**
 * Sends no cursor, so these changes are never refused as outdated.
 */
const change = (as: ServicePerson, changes: unknown) =>
  bed.ask('POST /v1/settings/keys', { as, body: { changes } });

it('keeps the preferences of each person, and tells what has changed', async () => {
  const { cursor: empty, ...nothing } = await keys(bed.ann);
  expect([empty, nothing]).toEqual([expect.stringMatching(/./), { keys: {} }]);
  await change(bed.ann, { theme: 'dark', signatures: { a: { body: '<b>Ann</b>' } } });
  // Both keys of the change above got one version, and this cursor names it. Only what comes later
  // counts as news after it, so the next answer has `theme` but not `signatures`.
  const { cursor } = await keys(bed.ann, empty);
  expect(await change(bed.ann, { theme: null })).toEqual({ status: 200, json: {} });
  const later = await keys(bed.ann, cursor);
  // A null is kept as a value and not deleted, or other devices would not learn that the setting
  // is gone.
  expect(later.keys).toEqual({ theme: null });

  const all = { theme: null, signatures: { a: { body: '<b>Ann</b>' } } };
  // Each of these gives everything: without `since` it counts from 0, 999 is far below versions
  // that go by the clock in milliseconds, and "unknown" is no number, which counts as 0 too.
  for (const since of [undefined, '999', 'unknown']) {
    expect(await keys(bed.ann, since)).toEqual({ keys: all, cursor: later.cursor });
  }
  const sign = (body: string, since: string) =>
    bed.ask('POST /v1/settings/keys', {
      as: bed.ann,
      body: { changes: { signatures: body }, cursor: since },
    });
  // Passes although `theme` has changed since that cursor: only a change of the same key stands in
  // the way.
  const first = await sign('first', cursor);
  // Made from what the first has replaced.
  const second = await sign('second', cursor);
  expect([first.status, second.status]).toEqual([200, 409]);
  expect((await keys(bed.ann)).keys.signatures).toBe('first');
  expect((await keys(bed.ben)).keys).toEqual({});
  // A list is an object for `typeof` too, and has to be refused all the same.
  expect((await change(bed.ann, [1])).status).toBe(400);
});

it('keeps mail rules for each address of a person', async () => {
  // Written with a capital on purpose: the rules are stored under the address in lower case.
  const path = `/v1/mailrules/${encodeURIComponent('Ann@example.org')}`;
  const get = async (as: ServicePerson) => (await bed.ask(`GET ${path}`, { as })).json;
  const put = async (rules: object[]) =>
    (await bed.ask(`PUT ${path}`, { as: bed.ann, body: { rules } })).json.updatedAt as string;
  expect(await get(bed.ann)).toEqual({ rules: [], updatedAt: null });
  // The first and the third list are equal, but each gets a version of its own. Otherwise a client
  // that knows the first would not notice the two changes since.
  const versions = [await put([{ id: 'r1' }]), await put([]), await put([{ id: 'r1' }])];
  expect(new Set(versions).size).toBe(3);
  expect(await get(bed.ann)).toEqual({ rules: [{ id: 'r1' }], updatedAt: versions[2] });
  const late = { as: bed.ann, body: { rules: [], since: versions[1] } };
  expect((await bed.ask(`PUT ${path}`, late)).status).toBe(409);
  // Ben asks for the same address and has no rules there: a list belongs to a person and an
  // address together.
  expect((await get(bed.ben)).updatedAt).toBeNull();
});

it('looks for the folder that somebody has made for a mail rule', async () => {
  const stream = await bed.stream(bed.ann);
  // Whoever comes has it looked for as well.
  await new Promise(resolve => setTimeout(resolve, 4000));
  // Makes the folder on the mail server itself, past the service, which has to find it by looking.
  const desktop = await logIn(bed.mail);
  await desktop.mailboxCreate('Trip');
  await desktop.logout();
  // An empty list is enough: each accepted PUT for the address of one of the person's mailboxes
  // has its engine look around.
  await bed.ask(`PUT /v1/mailrules/${bed.ann.email}`, { as: bed.ann, body: { rules: [] } });
  const isTrip = ({ path }: { path: string }) => path === 'Trip';
  await stream.line(
    ({ modelClass, modelJSONs }) => modelClass === 'Folder' && modelJSONs.some(isTrip),
    15_000,
  );
});

it('knows by the aliases of its people for whom mail came, and tells the others of what comes from there', async () => {
  const ids = ['Club <club@ann.example>', 'customer@example.org'];
  // Clients write the mailbox's address, a space and the alias. The null stands for an entry that
  // no client should send: it must be passed over without harm to the others.
  await change(bed.ann, { aliases: [...ids.map(id => ({ id: `${bed.ann.email} ${id}` })), null] });
  await bed.share(bed.ann, bed.ben);
  await bed.stop();
  await bed.start();
  const stream = await bed.stream(bed.ann);
  // The message is addressed to a list only. That it came for the alias is known from
  // X-Original-To, and shows as `bcc`.
  const headers = ['To: members@list.example', 'X-Original-To: club@ann.example'];
  bed.mail.deliver(bed.ann.email, letter('To all members', { headers }));
  const message = await stream.object('Message', ({ subject }) => subject === 'To all members');
  expect(message.bcc).toMatchObject([{ email: 'club@ann.example' }]);

  // This sender is one of Ann's aliases, and the mail still has to reach her stream as a complete
  // message.
  const order = ['From: customer@example.org', `To: ${bed.ann.email}`];
  bed.mail.deliver(bed.ann.email, letter('An order', { headers: order }));
  const news = await stream.object('Message', ({ subject }) => subject === 'An order');
  expect(news.headersSyncComplete).toBe(true);
  stream.close();
});
