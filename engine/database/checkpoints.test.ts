import { join } from 'node:path';
import { expect, it } from 'vitest';
import { engineAccount } from '../../testing/engine';
import { EngineBed } from '../../testing/engine-bed';
import { fillMailbox } from '../../testing/mailbox/mailbox';
import { LONG_LOG, logSize } from './log-size';

// One engine alone leaves pauses in which the log can begin anew.
const accounts = ['ann', 'ben', 'nora', 'tom'].map(name => ({
  email: `${name}@example.org`,
  password: 'secret',
}));
const MESSAGES = 1500;
const MEGABYTES = 1_000_000;

const bed = new EngineBed({ accounts });

it('needs little more room than the mail takes while several mailboxes are read', async () => {
  for (const { email } of accounts) {
    fillMailbox(bed.server.mailbox(email), { email, messages: MESSAGES });
  }
  await Promise.all(accounts.map(account => bed.start(engineAccount(bed.server, account))));
  const path = join(bed.configDir, 'larchfield.db');
  let longest = 0;
  const watch = setInterval(() => (longest = Math.max(longest, logSize(path))), 50);
  const patiently = { timeout: 150_000, interval: 1000 };
  await expect.poll(() => bed.stored('Message').length, patiently).toBe(accounts.length * MESSAGES);
  clearInterval(watch);
  expect(longest / MEGABYTES).toBeLessThan(80);
  // Also when nobody writes any more.
  await expect.poll(() => logSize(path), { timeout: 60_000 }).toBeLessThan(LONG_LOG);
}, 240_000);
