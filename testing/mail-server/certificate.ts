import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

/**
 * Writes a fresh certificate for "localhost" and the given addresses, signed by itself, and its key
 * into `folder`.
 */
export function makeCertificate(
  folder: string,
  addresses: readonly string[] = [],
): { certificate: string; key: string } {
  const names = ['127.0.0.1', ...addresses].map(address => `,IP:${address}`).join('');
  const certificate = join(folder, 'certificate.pem');
  const key = join(folder, 'key.pem');
  execFileSync(
    'openssl',
    [
      ...['req', '-x509', '-nodes', '-days', '30', '-subj', '/CN=localhost'],
      ...['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1'],
      ...['-addext', `subjectAltName=DNS:localhost${names}`],
      ...['-keyout', key, '-out', certificate],
    ],
    { stdio: 'ignore' },
  );
  return { certificate, key };
}
