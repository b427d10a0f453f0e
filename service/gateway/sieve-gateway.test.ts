import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { afterAll, expect, it, vi } from 'vitest';
import { fetchScripts, publishQuenbyScript } from '../../app/src/browser/managesieve/operations';
import { ManageSieveSession } from '../../app/src/browser/managesieve/session';
import { placesOf } from '../../app/src/config/service-places';
import { SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { freeAddress } from '../../testing/mail-server/dovecot';
import { Network } from '../../testing/mail-server/network';
import { ServiceBed } from '../../testing/service-bed';

// The mail server's certificate does not name the place from which this test leads to the service.
vi.mock('node:tls', async importOriginal => {
  const tls = await importOriginal<typeof import('node:tls')>();
  const connect = (options: object) => tls.connect({ ...options, rejectUnauthorized: false });
  return { ...tls, connect };
});

const bed = new ServiceBed();
const ways: { close(): Promise<void> }[] = [];
afterAll(() => Promise.all(ways.map(way => way.close())));

/** Where others can check the mail server's certificate. */
async function restart(options: readonly string[] = []) {
  await bed.stop();
  const { certificateFile } = bed.mail;
  const key = certificateFile.replace('certificate.pem', 'key.pem');
  await bed.start(['--certificate', certificateFile, '--key', key, ...options]);
}

it('shares the machine with a mail server that has the same ports', async () => {
  const port = placesOf(bed.site).mail.sievePort;
  const other = createServer().listen(port, '127.0.0.1');
  await once(other, 'listening');
  await restart(['--mail-listen', '127.0.0.2']);
  const client = connect(port, '127.0.0.2');
  expect(`${await once(client, 'data')}`).toContain('"IMPLEMENTATION" "Quenby"');
  client.destroy();
  other.close();
});

it('lets a desktop publish rules on the real server, and says what that can do', async () => {
  await restart();
  const host = freeAddress();
  const port = placesOf(bed.site).mail.sievePort;
  // Desktops know no other port.
  ways.push(await new Network().lead(() => ({ host: '127.0.0.1', port }), { host, port: 4190 }));

  const mailboxId = await bed.mailboxOf(bed.ann);
  const path = `/v1/accounts/${mailboxId}/device-credential`;
  const { password } = (await bed.ask(`POST ${path}`, { as: bed.ann, body: {} })).json;
  const login = { host, username: 'ann@example.org', password };
  expect((await fetchScripts(login)).capabilities['SIEVE']).toContain('fileinto');
  const script = 'require "fileinto";\r\nfileinto "Archive";\r\n';
  await publishQuenbyScript(login, script);
  const { json } = await bed.ask(`GET /mail/${mailboxId}/sieve`, { as: bed.ann });
  expect(json.activeScript).toBe(script);
  await expect(fetchScripts({ ...login, password: 'ann-secret' })).rejects.toThrow('not right');

  // A colleague's desktop that asks nobody before. Other programs store their own scripts as ever.
  await bed.run(['mailbox', bed.ann.email, '--for', bed.ben.email], '');
  const [offered] = (await bed.ask('GET /v1/mailboxes/available', { as: bed.ben })).json;
  await bed.ask('POST /v1/mailboxes/available', { as: bed.ben, body: { id: offered.id } });
  const colleague = {
    ...login,
    password: (await bed.ask(`POST ${path}`, { as: bed.ben, body: {} })).json.password,
  };
  await expect(publishQuenbyScript(colleague, 'keep;\r\n')).rejects.toThrow(
    `The mail server has the rules of ${bed.ann.email}`,
  );
  const session = new ManageSieveSession(host);
  await session.open(colleague.username, colleague.password);
  const long = `# ${'ü'.repeat(100_000)}\r\nkeep;\r\n`;
  await session.putScript('webmail', long);
  expect(await session.getScript('webmail')).toBe(long);
  await expect(session.putScript('broken', 'no sieve')).rejects.toThrow();
  session.close();
  const { scripts } = await fetchScripts(login);
  expect(scripts.find(({ name }) => name === 'quenby')).toMatchObject({
    active: true,
    body: script,
  });

  await publishQuenbyScript(login, SCRIPT_WITHOUT_RULES);
  await publishQuenbyScript(colleague, 'keep;\r\n');
  await expect(publishQuenbyScript(login, script)).rejects.toThrow(bed.ben.email);
});
