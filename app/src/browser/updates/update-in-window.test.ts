/*
 * Plays a whole update with a real client: a local HTTPS server offers version 99.0, the person
 * agrees, and the new release must take the old one's place and run. The release is a small shell
 * script that leaves a file behind, which proves that it was started.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { press, startClient } from '../../../../testing/client';
import { makeClientBed } from '../../../../testing/client-bed';
import { makeCertificate } from '../../../../testing/mail-server/certificate';

vi.setConfig({ testTimeout: 180_000 });

it('tells the person of a newer release, and starts it when they agree', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quenby-update-'));
  const bed = await makeClientBed();
  const { certificate, key } = makeCertificate(folder);
  const appImage = join(folder, 'Quenby.AppImage');
  const release = `#!/bin/sh\necho new > '${folder}/started'\n`;
  writeFileSync(appImage, 'old', { mode: 0o755 });
  const server = createServer(
    { cert: readFileSync(certificate), key: readFileSync(key) },
    ({ url }, response) => {
      // The handler reads origin, which is declared further down. That works because no request
      // can come before the client starts, and by then it is set.
      const sha256 = createHash('sha256').update(release).digest('hex');
      const manifest = { version: '99.0', url: `${origin}/new`, sha256 };
      response.end(url === '/new' ? release : JSON.stringify(manifest));
    },
  ).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free one, so the address can be read only once the server
  // listens.
  await once(server, 'listening');
  const origin = `https://localhost:${(server.address() as AddressInfo).port}`;
  try {
    // Node reads the extra certificate when a process starts, so it has to be in the environment
    // of the client.
    const env = {
      ...bed.options.env,
      APPIMAGE: appImage,
      APPDIR: bed.options.program,
      QUENBY_UPDATE_FEED: origin,
      NODE_EXTRA_CA_CERTS: certificate,
    };
    const client = await startClient({ ...bed.options, env });
    const page = await client.window('default');
    const notice = page.locator('.notice-bar');
    await notice.waitFor({ state: 'attached' });
    await page.evaluate(() => window.quenbyHost!.send('command', 'application:check-for-update'));
    await notice.getByText('is available (99.0)').waitFor();
    await press(page, 'Restart to Update');
    expect(await client.ended).toBe(0);
    // The new program writes its file at its own pace; reading fails until it exists, and waitFor
    // tries again.
    await vi.waitFor(() => expect(readFileSync(join(folder, 'started'), 'utf8')).toBe('new\n'));
    expect(readFileSync(appImage, 'utf8')).toBe(release);
  } finally {
    await bed.remove();
    server.close();
    rmSync(folder, { recursive: true });
  }
});
