/*
 * Takes one gateway through a start in which things turn up one after the other: no certificate
 * files, unfinished ones, then a good pair while another server holds the SMTP port, and at last a
 * free port. Files and sockets are real and only the waiting is faked, so each stage moves the
 * clock and then polls until the real work shows.
 */
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect } from 'node:tls';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { findFreePorts } from '../../testing/free-port';
import { makeCertificate } from '../../testing/mail-server/certificate';
import type { Service } from '../service';
import { MailGateway } from './mail-gateway';

const folder = await mkdtemp(join(tmpdir(), 'quenby-gateway-'));
afterAll(() => rm(folder, { recursive: true, force: true }));
afterEach(() => vi.restoreAllMocks());

it('lets desktops in as soon as its certificate and each port are there', async () => {
  // setInterval stays real and can be spied on; the gateway's retries hang on setTimeout alone.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const told = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const imapPort = await findFreePorts([0, 1, 2]);
  const [smtpPort, sievePort] = [imapPort + 1, imapPort + 2];
  const host = '127.0.0.1';
  const certificate = { cert: join(folder, 'certificate.pem'), key: join(folder, 'key.pem') };
  const places = { mail: { host, imapPort, smtpPort, sievePort } };
  const settings = { places, listen: { host }, mailHost: host, certificate };
  const gateway = new MailGateway({ settings, folder: { path: folder } } as unknown as Service);
  // As long as the gateway waits before its next try, so each call sets off one retry.
  const aMinuteLater = () => vi.advanceTimersByTimeAsync(60_000);
  const isOpen = async (port: number) => {
    const socket = connect({ host, port, rejectUnauthorized: false });
    const isSecure = await once(socket, 'secureConnect').then(
      () => true,
      () => false,
    );
    socket.destroy();
    return isSecure;
  };

  await gateway.listen();
  await aMinuteLater();
  // Once, though it was tried twice.
  expect(told.mock.calls).toEqual([[expect.stringContaining('ENOENT')]]);

  // The proxy is just writing them.
  const begun = vi.spyOn(globalThis, 'setInterval');
  await Promise.all(Object.values(certificate).map(file => writeFile(file, 'unfinished')));
  await aMinuteLater();
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(2));
  // The try failed before it began the timer for renewals. Otherwise each failed try would leave
  // one more running.
  expect(begun).not.toHaveBeenCalled();

  makeCertificate(folder);
  // IMAP has to open all the same, since each port is retried by itself.
  const other = createServer().listen(smtpPort, host);
  await once(other, 'listening');
  await aMinuteLater();
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(3));
  expect(told.mock.lastCall![0]).toContain('EADDRINUSE');
  expect(await isOpen(imapPort)).toBe(true);

  other.close();
  await once(other, 'close');
  await aMinuteLater();
  await vi.waitFor(async () => expect(await isOpen(smtpPort)).toBe(true));
  gateway.end();
  vi.useRealTimers();
});
