import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeCertificate } from '../mail-server/certificate';

/**
 * The content of a message with a signature that is good, by a key which nobody knows.
 *
 * @param form beside what is signed, or in one piece with it
 */
export function signed(content: string, form: 'beside' | 'in one piece' = 'beside'): string {
  const folder = mkdtempSync(join(tmpdir(), 'quenby-signature-'));
  try {
    const { certificate, key } = makeCertificate(folder);
    const options = form === 'beside' ? [] : ['-nodetach'];
    return execFileSync(
      'openssl',
      ['cms', '-sign', '-binary', '-crlfeol', ...options, '-signer', certificate, '-inkey', key],
      { input: Buffer.from(content, 'latin1'), encoding: 'latin1' },
    ).replace(/^MIME-Version: .*\r?\n/, '');
  } finally {
    rmSync(folder, { recursive: true });
  }
}
