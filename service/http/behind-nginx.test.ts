import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { networkInterfaces, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { findFreePorts } from '../../testing/free-port';
import { ServiceBed } from '../../testing/service-bed';
import { spawnTied, stopProcess } from '../../testing/tied-process';

const bed = new ServiceBed();
const hasNewAddress = Object.values(networkInterfaces())
  .flat()
  .some(one => one?.address === '::1');
let folder: string;
let nginx: ReturnType<typeof spawnTied>;

/** As the README has it, but for this machine's ports and files. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-nginx-'));
  const readme = await readFile(new URL('../README.md', import.meta.url), 'utf8');
  const [, example = ''] = /```\n(log_format.*?)```/s.exec(readme) ?? [];
  const port = await findFreePorts([0]);
  const { certificateFile } = bed.mail;
  const site = example
    .replace('443 ssl http2', `127.0.0.1:${port}`)
    .replace('[::]:443 ssl http2', `${hasNewAddress ? '[::1]' : '127.0.0.2'}:${port}`)
    .replace('certificate FILE', `certificate ${certificateFile}`)
    .replace('key FILE', `key ${certificateFile.replace('certificate.pem', 'key.pem')}`)
    .replace('/var/log/nginx', folder)
    .replace('http://127.0.0.1:5101', bed.site)
    // The service knows itself by its own port here.
    .replace('$http_host', new URL(bed.site).host);
  const bodies = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi'];
  const places = bodies.map(name => `${name}_temp_path ${folder}/${name};`).join('\n');
  const file = join(folder, 'nginx.conf');
  await writeFile(
    file,
    `daemon off; master_process off; pid ${folder}/pid; error_log stderr;
    events {} http { ${places} ${site} }`,
  );
  // Debian keeps it where only administrators look.
  const env = { ...process.env, PATH: `${process.env.PATH}:/usr/sbin` };
  nginx = spawnTied('nginx', ['-p', folder, '-c', file], { env, stdio: 'inherit' });
  await once(nginx, 'spawn');
  bed.site = `http://127.0.0.1:${port}`;
  await vi.waitFor(() => bed.request('GET /'), { timeout: 10_000 });
});
afterAll(async () => {
  if (nginx) await stopProcess(nginx);
  await rm(folder, { recursive: true, force: true });
});

it.runIf(hasNewAddress)('is reached by IPv6, too', async () => {
  const { port } = new URL(bed.site);
  expect((await fetch(`http://[::1]:${port}/`)).status).toBe(200);
});

it('brings new mail at once, takes photos, and keeps the keys to the mail out of the log', async () => {
  const stream = await bed.stream(bed.ann);
  bed.mail.deliver('ann@example.org', 'Subject: Lunch\r\n\r\nAt noon?\r\n');
  await stream.object('Message', ({ subject }) => subject === 'Lunch');
  stream.close();

  const path = `/mail/${await bed.mailboxOf(bed.ann)}/files/local-abcd1234-ef01/photo.jpg`;
  const body = new Uint8Array(20_000_000);
  expect((await bed.ask(`PUT ${path}`, { as: bed.ann, body })).status).toBe(200);
  await expect.poll(() => readFile(join(folder, 'quenby.log'), 'utf8')).toContain(`PUT ${path}`);
  expect(await readFile(join(folder, 'quenby.log'), 'utf8')).not.toContain(bed.ann.token);
});
