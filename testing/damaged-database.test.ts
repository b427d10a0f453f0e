/*
 * Damages the mail database of a running client and expects the client to notice, say so in a
 * dialog, end with 0 and leave a successor that lists the mail again. The damage is met only by
 * reading, so the test clicks through the list until the dialog appears.
 */
import Database from 'better-sqlite3';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { attachToClient, press, stopSuccessor } from './client';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 });

const MESSAGES = 60;

let running: ClientWithMail | undefined;
let configDir = '';

afterAll(async () => {
  if (configDir) await stopSuccessor(configDir);
  await running?.stop();
});

it('fetches the mail anew when its local copy is damaged', async () => {
  running = await startClientWithMail({
    fill(server, email) {
      for (let i = 1; i <= MESSAGES; i++) {
        server.deliver(email, letter(`Letter ${i}`, { text: 'Much to read. '.repeat(500) }));
      }
    },
  });
  const { page, client } = running;
  configDir = await page.evaluate(() => AppEnv.getConfigDirPath());
  await listsMail(page);
  await damage(join(configDir, 'larchfield.db'));

  // Whoever goes on reading comes across the damage.
  let hasAppeared = false;
  // The wait starts before the clicking. `finally` also sets the flag when the wait fails, so the
  // loop below ends and the error surfaces at `await dialog`.
  const dialog = client
    .dialog('We encountered a problem with your local email database.')
    .finally(() => (hasAppeared = true));
  const rows = page.locator('.thread-list .list-item');
  for (let i = 0; !hasAppeared; i = (i + 1) % 8) {
    await rows
      .nth(i)
      .click({ timeout: 1000 })
      .catch(() => {});
  }
  await press(await dialog, 'Okay');
  expect(await client.ended).toBe(0);

  const successor = await attachToClient(configDir);
  await listsMail(await successor.window('default'));
  await successor.browser.close();
});

const listsMail = (page: Page) =>
  page.locator('.thread-list .subject', { hasText: `Letter ${MESSAGES}` }).waitFor({
    timeout: 60_000,
  });

/** Overwrites the middle of the file, once everything is in it. */
async function damage(path: string) {
  const database = new Database(path);
  const bodies = database.prepare('SELECT count(*) FROM MessageBody').pluck();
  await vi.waitFor(() => expect(bodies.get()).toBe(MESSAGES), { timeout: 60_000, interval: 200 });
  // Moves the write-ahead log into the main file and empties it, or else intact pages could still
  // be read from the log. While another connection is in the way `busy` is 1, and it is tried
  // again.
  await vi.waitFor(
    () => expect(database.pragma('wal_checkpoint(TRUNCATE)')).toMatchObject([{ busy: 0 }]),
    { timeout: 20_000, interval: 200 },
  );
  database.close();
  const file = await open(path, 'r+');
  const { size } = await file.stat();
  // With 400,000 bytes, 200,000 are overwritten from 100,000 on. The header at the start stays
  // whole, so the file still opens as a database.
  await file.write(Buffer.alloc(size / 2, 7), 0, undefined, Math.floor(size / 4));
  await file.close();
}
