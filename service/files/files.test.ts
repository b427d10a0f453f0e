import { join } from 'node:path';
import { expect, it } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { ServiceBed } from '../../testing/service-bed';

const bed = new ServiceBed();

async function file(id: string, name: string, headers?: Record<string, string>) {
  const { token } = (await bed.ask('GET /v1/auth/file-token', { as: bed.ann })).json;
  const aid = await bed.mailboxOf(bed.ann);
  return bed.request(`GET /mail/${aid}/files/${id}/${encodeURIComponent(name)}?ft=${token}`, {
    headers,
  });
}

const withPicture = `From: Ben <ben@example.org>
To: Ann <ann@example.org>
Message-ID: <picture@example.org>
Subject: Picture
Date: Mon, 03 Feb 2020 10:00:00 +0000
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=part

--part
Content-Type: text/plain

Look!
--part
Content-Type: image/svg+xml; name=dot.svg
Content-Disposition: attachment; filename=dot.svg

<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>
--part--
`.replaceAll('\n', '\r\n');

it('gives the files of received mail, which cannot run, and the mail itself', async () => {
  const reader = await bed.stream(bed.ann);
  bed.mail.deliver('ann@example.org', withPicture);
  const message = await reader.object('Message', ({ subject }) => subject === 'Picture');
  const [{ id }] = message.files;
  const response = await file(id, 'dot.svg');
  expect(await response.text()).toContain('<svg');
  const headers = Object.fromEntries(response.headers);
  expect(headers).toMatchObject({
    'content-type': 'image/svg+xml',
    'content-security-policy': expect.stringContaining('sandbox'),
    'x-content-type-options': 'nosniff',
    // Else a closed tab comes back after its person has signed out.
    'cache-control': 'no-store',
  });

  // In a message it could end the client's page.
  expect((await file(id, 'dot.svg', { 'Sec-Fetch-Dest': 'image' })).status).toBe(404);

  const source = `GET /mail/${message.aid}/rfc2822?id=${message.id}`;
  expect(await (await bed.request(source, { as: bed.ann })).text()).toContain(withPicture);
  expect((await bed.request(`${source}x`, { as: bed.ann })).status).toBe(404);
  const put = `PUT /mail/${message.aid}/files/${id}/dot.svg`;
  expect((await bed.ask(put, { as: bed.ann, body: 'other' })).status).toBe(403);
  reader.close();
});

it('lets Safari show a PDF, which it does not in a sandbox, and still load nothing', async () => {
  const id = 'local-abcd1234-ef02';
  const put = `PUT /mail/${await bed.mailboxOf(bed.ann)}/files/${id}/plan.pdf`;
  await bed.ask(put, { as: bed.ann, body: '%PDF-1.4' });
  const { headers } = await file(id, 'plan.pdf');
  expect(headers.get('content-type')).toBe('application/pdf');
  expect(headers.get('content-security-policy')).toMatch(/^default-src 'none'(?!.*sandbox)/);
});

it('sends a file that somebody has attached', async () => {
  const aid = await bed.mailboxOf(bed.ann);
  const id = 'local-abcd1234-ef01';
  const content = new Uint8Array(3_000_000).fill(65);
  const put = `PUT /mail/${aid}/files/${id}/${encodeURIComponent('my plan: 1/2.html')}`;
  expect((await bed.ask(put, { as: bed.ann, body: content })).status).toBe(200);
  const stored = await file(id, 'my plan: 1/2.html');
  expect(stored.headers.get('content-disposition')).toBe('attachment');
  expect((await stored.arrayBuffer()).byteLength).toBe(content.length);

  const reader = await bed.stream(bed.ann);
  const files = [{ id, aid, filename: 'my plan: 1/2.html', size: content.length, __cls: 'File' }];
  const draft = { ...clientDraft(aid), files };
  await reader.endOf(await bed.queue(bed.ann, 'SyncbackDraftTask', { draft }));
  await reader.endOf(await bed.queue(bed.ann, 'SendDraftTask', { draft }));
  expect(bed.mail.received).toHaveLength(1);
  expect(bed.mail.received[0]!.message.length).toBeGreaterThan(4_000_000);
  reader.close();
});

it.each(['..%2f..%2f..%2fservice.db', '%2e%2e', 'a%00b'])('finds no file %s', async name => {
  const aid = await bed.mailboxOf(bed.ann);
  const { token } = (await bed.ask('GET /v1/auth/file-token', { as: bed.ann })).json;
  for (const path of [`${name}/x`, `local-1234/${name}`]) {
    expect((await bed.request(`GET /mail/${aid}/files/${path}?ft=${token}`)).status).toBe(404);
  }
});

it.each<[string, (path: string, aid: string) => object]>([
  [
    'file',
    (path, aid) => ({
      files: [{ id: `${'../'.repeat(20)}${path}/..`, aid, filename: 'service.db' }],
    }),
  ],
  ['text', path => ({ body: { path } })],
  ['text for Ben', path => ({ perRecipientBodies: { 'ben@example.org': { path } } })],
  ['invitation', path => ({ invitation: { path } })],
])('sends nothing of its own as the %s of a message', async (subject, secretsAt) => {
  const mailboxId = await bed.mailboxOf(bed.ann);
  const secrets = secretsAt(join(bed.dataFolder, 'service.db'), mailboxId);
  const draft = { ...clientDraft(mailboxId, { subject, plaintext: true }), ...secrets };
  const reader = await bed.stream(bed.ann);
  const id = await bed.queue(bed.ann, 'SendDraftTask', { ...secrets, draft });
  expect((await reader.endOf(id)).error).toBeTruthy();
  const sent = bed.mail.received.map(({ message }) => /^Subject: (.*)\r$/m.exec(`${message}`)?.[1]);
  expect(sent).not.toContain(subject);
  reader.close();
});

it('tells when a file is too large', async () => {
  const put = `PUT /mail/${await bed.mailboxOf(bed.ann)}/files/local-5678/large.bin`;
  const body = new Uint8Array(25_000_001);
  expect((await bed.ask(put, { as: bed.ann, body })).status).toBe(413);
});

it('sends a file from another mailbox than the one that it was attached in', async () => {
  await bed.run(['mailbox', bed.ben.email, '--for', bed.ann.email], '');
  const [offered] = (await bed.ask('GET /v1/mailboxes/available', { as: bed.ann })).json;
  await bed.ask('POST /v1/mailboxes/available', { as: bed.ann, body: { id: offered.id } });
  const [from, to] = [await bed.mailboxOf(bed.ann), await bed.mailboxOf(bed.ben)];
  const file = { id: 'local-abcd5678-ef01', aid: from, filename: 'plan.txt', __cls: 'File' };
  const put = `PUT /mail/${from}/files/${file.id}/plan.txt`;
  await bed.ask(put, { as: bed.ann, body: 'Tomorrow at eight' });

  const reader = await bed.stream(bed.ben);
  const draft = { ...clientDraft(to), files: [file] };
  for (const __cls of ['SyncbackDraftTask', 'SendDraftTask']) {
    const task = { id: `local-${__cls}`, aid: to, status: 'local', draft, __cls };
    const body = { type: 'queue-task', task };
    await bed.ask(`POST /mail/${to}/tasks`, { as: bed.ann, body });
    expect(await reader.endOf(task.id)).not.toHaveProperty('error');
  }
  const saved = await reader.object('Message', ({ draft }) => draft);
  expect(saved.files).toEqual([expect.objectContaining({ id: file.id, aid: to })]);
  expect(`${bed.mail.received.at(-1)!.message}`).toContain(btoa('Tomorrow at eight'));
  reader.close();
});
