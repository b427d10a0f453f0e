import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect, createServer, type Server } from 'node:tls';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { makeCertificate } from '../../testing/mail-server/certificate';
import { tlsOptions } from './server-trust';

/** What a firm has installed on its computers. */
const system = vi.hoisted(() => ({ certificate: '' }));
vi.mock('node:fs', async original => {
  const fs = await original<typeof import('node:fs')>();
  const isSystemList = (path: unknown) => String(path).startsWith('/etc/ssl/certs/');
  return {
    ...fs,
    existsSync: (path: string) => isSystemList(path) || fs.existsSync(path),
    readFileSync: (path: string, encoding?: BufferEncoding) =>
      fs.readFileSync(isSystemList(path) ? system.certificate : path, encoding),
  };
});

let folder: string;
let server: Server;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quenby-trust-'));
  const { certificate, key } = makeCertificate(folder);
  system.certificate = certificate;
  server = createServer({ cert: readFileSync(certificate), key: readFileSync(key) });
  await once(server.listen(0, '127.0.0.1'), 'listening');
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

it.each([
  ['trusts the authorities of this computer', undefined, 'let in'],
  ['trusts a list of the person in their place', '', 'DEPTH_ZERO_SELF_SIGNED_CERT'],
])('%s', async (_name, ownList, expected) => {
  vi.stubEnv('NODE_EXTRA_CA_CERTS', ownList);
  const { port } = server.address() as AddressInfo;
  const socket = connect({ host: '127.0.0.1', port, ...tlsOptions({}) });
  const answer = await once(socket, 'secureConnect').then(
    () => 'let in',
    (error: NodeJS.ErrnoException) => error.code,
  );
  socket.destroy();
  vi.unstubAllEnvs();
  expect(answer).toBe(expected);
});
