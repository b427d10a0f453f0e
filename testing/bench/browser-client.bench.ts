/**
 * The client in a browser that has never seen it: what its first page weighs, and how long it takes from
 * the sign-in to the first conversations, and to the whole copy of a large mailbox.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildClient } from '../client';
import { startMailServer } from '../mail-server';
import { fillMailbox } from '../mailbox/mailbox';
import { findServicePort, ServiceProgram } from '../service-program';
import { trialAccounts } from '../trial/accounts';
import { WebBrowser } from '../web-client';
import { print } from './figures';

/**
 * The number is at once how many messages the mailbox gets and the count that both waits below
 * look for. The label of the last of those figures spells it out as text.
 */
const MESSAGES = 20_000;

const [person] = trialAccounts;
const program = await buildClient();
const server = await startMailServer({ accounts: [person] });
fillMailbox(server.mailbox(person.email), { ...person, messages: MESSAGES, seed: 0 });
const dataFolder = await mkdtemp(join(tmpdir(), 'quenby-service-'));
const service = new ServiceProgram({
  program: program.path,
  dataFolder,
  port: await findServicePort(),
});
await service.addPerson(person, 'Nora Lind');
await service.addMailbox(server, person, person.email);
await service.start();

/** Messages in the browser's copy. */
const countOf = (sql: string) =>
  `window.__quenby?.webDb.all(${JSON.stringify(sql)}).then(([row]) => row.count)`;
/**
 * Until the page has set its global, the optional chaining makes the whole expression undefined.
 * Undefined >= 20,000 is false, so the waits simply ask again.
 */
const MESSAGES_HERE = countOf('SELECT count(*) AS count FROM Message');

const first = await WebBrowser.open(service.site);
const page = await first.context.newPage();
const session = await first.context.newCDPSession(page);
let received = 0;
await session.send('Network.enable');
// Chrome reports here the bytes that came over the network, before unpacking. Both the enabling
// and this listener come before `goto`, or the first files of the page would be missing from the
// sum.
session.on('Network.loadingFinished', ({ encodedDataLength }) => (received += encodedDataLength));
await page.goto(service.site);
await page.getByRole('button', { name: 'Sign in with Kestova' }).waitFor();
print('browser client: the page with the sign-in, packed', { kilobytes: received / 1000 });

await first.signIn(page, person);
// The service reads the mailbox first, as it does when somebody has added it.
await waitFor(async () => (await page.evaluate<number>(MESSAGES_HERE)) >= MESSAGES);
await first.close();

/**
 * The first browser held every message, so the service has read the mailbox by now. The times
 * below are those of the way from the service to the browser.
 */
const browser = await WebBrowser.open(service.site);
const fresh = await browser.openPage();
await browser.signIn(fresh, person);
/**
 * The clock starts once `signIn` has resolved, and both figures count from here: the one for all
 * messages includes the time to the first conversations.
 */
const begin = performance.now();
await fresh.locator('.thread-list .list-item').first().waitFor();
print('browser client: from the sign-in to the first conversations', {
  milliseconds: performance.now() - begin,
});
await waitFor(async () => (await fresh.evaluate<number>(MESSAGES_HERE)) >= MESSAGES);
print('browser client: from the sign-in to all 20,000 messages', {
  seconds: (performance.now() - begin) / 1000,
});
const again = performance.now();
await fresh.reload();
await fresh.locator('.thread-list .list-item').first().waitFor();
print('browser client: the same page again', { milliseconds: performance.now() - again });

await browser.close();
await service.stop();
await server.stop();
// The folder goes only after the service has stopped, so that nothing writes into it any more. The
// retries are for files that are still busy for a moment.
await rm(dataFolder, { recursive: true, force: true, maxRetries: 5 });
await program.remove();

async function waitFor(isTrue: () => Promise<boolean>): Promise<void> {
  // A query that fails counts as "not yet", as when the page is still loading. There is no time
  // limit, and the answer can come up to 200 ms late, which is little beside a full copy.
  while (!(await isTrue().catch(() => false))) {
    await new Promise(resolve => setTimeout(resolve, 200));
  }
}
