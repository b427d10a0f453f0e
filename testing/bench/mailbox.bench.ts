/** How long it takes to fill the test mail server, which every other measurement waits for. */
import { performance } from 'node:perf_hooks';
import { startMailServer } from '../mail-server';
import { logIn } from '../mail-server/log-in';
import { fillMailbox } from '../mailbox/mailbox';

const messages = 20_000;

const server = await startMailServer();
const { email } = server.accounts[0]!;

const begin = performance.now();
fillMailbox(server.mailbox(email), { email, messages });
report(`writing ${messages} messages`, performance.now() - begin);

const client = await logIn(server);
/**
 * The clock starts after the login, so this figure holds the opening of the folder but not the
 * connection.
 */
const opened = performance.now();
await client.mailboxOpen('INBOX');
report('opening the inbox for the first time', performance.now() - opened);
// Has to come before the server stops, which must still answer it.
await client.logout();
await server.stop();

/**
 * Prints one line of JSON per figure, in whole milliseconds: 1234.6 comes out as 1235.
 */
function report(name: string, milliseconds: number): void {
  console.log(JSON.stringify({ name, milliseconds: Math.round(milliseconds) }));
}
