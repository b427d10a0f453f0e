/*
 * Supplies the key pair for TLS: files named in the settings win, otherwise a self-signed pair in
 * the service's folder, made on first use and read again on later calls.
 */
import { execFile } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Service } from '../service';

export interface Certificate {
  readonly cert: Buffer;
  readonly key: Buffer;
}

/** The one that whoever runs the service has named, or one for this machine's own name. */
export async function readCertificate({ settings, folder }: Service): Promise<Certificate> {
  const given = settings.certificate;
  const own = { cert: join(folder.path, 'mail.crt'), key: join(folder.path, 'mail.key') };
  if (!given && !existsSync(own.cert)) await makeCertificate(own);
  const { cert, key } = given ?? own;
  return { cert: readFileSync(cert), key: readFileSync(key) };
}

async function makeCertificate({ cert, key }: { cert: string; key: string }): Promise<void> {
  await promisify(execFile)('openssl', [
    ...['req', '-x509', '-nodes', '-days', '3650', '-subj', '/CN=localhost'],
    ...['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1'],
    ...['-addext', 'subjectAltName=DNS:localhost,IP:127.0.0.1'],
    ...['-keyout', key, '-out', `${cert}.unfinished`],
  ]);
  // The check for an existing pair looks only at the certificate, so that gets its real name last:
  // if openssl fails halfway, the next call makes both again.
  await rename(`${cert}.unfinished`, cert);
}
