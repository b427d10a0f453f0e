/*
 * Drives the built program through its onboarding window against a local mail server. The tests
 * depend on their order: the first adds an account, the second renews its password, the third adds
 * another, and the last begins afresh without a keyring. Build, display and mail server serve the
 * whole run, while start and stop create and remove the session bus, the config directory and the
 * client.
 */
import { chmod, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import {
  buildClient,
  press,
  startClient,
  type BuiltClient,
  type Client,
} from '../../../testing/client';
import { startDisplay, type TestDisplay } from '../../../testing/display';
import { letter } from '../../../testing/engine-bed';
import { startMailServer, type MailServer } from '../../../testing/mail-server';
import { startSessionBus, type SessionBus } from '../../../testing/session-bus';

vi.setConfig({ testTimeout: 120_000 });

const email = 'nora@fieldwork.example';
const password = 'silver-birch-4417';
const misspelt = 'silver-brich-4417';
/** At a domain that tells where its mail is, and where people sign in with a name of their own. */
const orchard = { email: 'nora@orchard.example', username: 'lind-n' };

let program: BuiltClient;
let display: TestDisplay;
let server: MailServer;
let bus: SessionBus;
/** Holds the program that opens files for the person, who reads them in "opened". */
let desktop: string;
let configDir: string;
let client: Client;

beforeAll(async () => {
  // These three do not need each other and start side by side; start, below, needs all of them.
  [program, display, server] = await Promise.all([
    buildClient(),
    startDisplay(),
    startMailServer({
      accounts: [
        { email, password },
        { email: orchard.username, password },
      ],
    }),
  ]);
  // Delivered before any account exists, so that finding it in the inbox later proves that mail
  // was fetched.
  server.deliver(email, letter('Lunch'));
  desktop = await mkdtemp(join(tmpdir(), 'quenby-desktop-'));
  // Copies the file instead of opening it. The program finds this script before the system's own
  // because start puts the directory first in PATH.
  await writeFile(join(desktop, 'xdg-open'), `#!/bin/sh\ncp "$1" '${desktop}/opened'\n`);
  // A written file is not executable by default, and could not be run as a command.
  await chmod(join(desktop, 'xdg-open'), 0o700);
  await start();
});
afterAll(async () => {
  // The client goes first, since it still uses the display and the server.
  await stop();
  await Promise.all([program.remove(), display.stop(), server.stop()]);
  await rm(desktop, { recursive: true });
});

/** A program that nobody has used yet. */
async function start({ keyring = true } = {}) {
  // Has to precede the client, whose environment takes in the variables of the bus.
  bus = await startSessionBus({ keyring });
  configDir = await mkdtemp(join(tmpdir(), 'quenby-'));
  // The import option makes Node run the small module before the program's own code. Base64 keeps
  // its spaces and quotes from splitting the option; btoa throws on characters beyond Latin-1, so
  // the module's text has to stay within them.
  const env = {
    DISPLAY: display.name,
    PATH: `${desktop}:${process.env.PATH}`,
    NODE_OPTIONS: `--import data:text/javascript;base64,${btoa(orchardsWebServer())}`,
    ...bus.env,
  };
  client = await startClient({ program: program.path, configDir, env });
}

/** Answers in the program's own process, since nobody else may take the name of a domain. */
function orchardsWebServer(): string {
  // Reads host and port from the running mail server. No username is given, so the program takes
  // the whole address, which this server does not know for the second mailbox.
  const serverElement = (name: string, type: 'imap' | 'smtp') =>
    `<${name} type="${type}"><hostname>${server[type].host}</hostname>
      <port>${server[type].port}</port><socketType>plain</socketType></${name}>`;
  const config = `<clientConfig><emailProvider>
    ${serverElement('incomingServer', 'imap')}${serverElement('outgoingServer', 'smtp')}
    </emailProvider></clientConfig>`;
  // The real fetch is kept first, or the replacement would call itself without end. Only the one
  // host is answered here, with the XML embedded as a string literal; other requests pass through.
  return `const others = fetch;
    globalThis.fetch = async (url, options) =>
      String(url).startsWith('https://autoconfig.orchard.example/')
        ? new Response(${JSON.stringify(config)})
        : others(url, options);`;
}

async function stop() {
  // May be undefined if the start failed before there was a client. It is stopped before its bus
  // and before the directory it writes to is removed.
  await client?.stop();
  await bus.stop();
  // Retries help when the directory is still busy or being filled as the last processes end.
  await rm(configDir, { recursive: true, force: true, maxRetries: 5 });
}

async function setupWindow(): Promise<Page> {
  const page = await client.window('onboarding');
  page.setDefaultTimeout(30_000);
  return page;
}

const patiently = { timeout: 30_000 };
/**
 * Both servers have fields with the same labels, so the group tells them apart. Without exact, a
 * label that merely contains the name would match as well.
 */
const field = (page: Page, group: string, name: string) =>
  page.getByRole('group', { name: group }).getByLabel(name, { exact: true });
/**
 * Gives the attribute's text, or null without it, so it is compared with the strings true and
 * false.
 */
const isInvalid = (page: Page, group: string, name: string) =>
  field(page, group, name).getAttribute('aria-invalid');

/** Chooses a port that is not in the list, and no encryption. */
async function enterServer(
  page: Page,
  group: string,
  { host, port }: { host: string; port: number },
) {
  await field(page, group, 'Server:').fill(host);
  // The typing that follows goes to whatever has the focus, so it relies on this choice putting
  // the focus into a field for the number.
  await field(page, group, 'Port:').selectOption('Custom');
  await page.keyboard.type(String(port));
  await page.keyboard.press('Tab');
  const security = field(page, group, 'Security:');
  // Waits for the Tab to land on the next field, which also checks the order in which the keys
  // lead through the form.
  await expect.poll(() => security.evaluate(one => one === document.activeElement)).toBe(true);
  await security.selectOption('None');
}

/** The command lines of everything that runs while something happens. */
async function commandLinesDuring(work: Promise<unknown>): Promise<string> {
  // A set, because a long-running process is seen again in each round.
  const lines = new Set<string>();
  let isOver = false;
  const end = () => (isOver = true);
  // Success and failure both end the loop. Handling the failure here also keeps it from counting
  // as unhandled meanwhile; awaiting the work after the loop then throws it.
  work.then(end, end);
  while (!isOver) {
    for (const process of await readdir('/proc')) {
      if (!/^\d+$/.test(process)) continue;
      // A process can end between the listing and the reading, which then counts as an empty line.
      lines.add(await readFile(`/proc/${process}/cmdline`, 'utf8').catch(() => ''));
    }
    await new Promise(resolve => setTimeout(resolve, 50));
  }
  await work;
  return [...lines].join('\n');
}

/** Where in the person's files a text stands, whether in our own or in the browser's. */
async function filesWith(text: string): Promise<string[]> {
  const entries = await readdir(configDir, { recursive: true, withFileTypes: true });
  const found: string[] = [];
  for (const entry of entries.filter(one => one.isFile())) {
    // A recursive listing gives bare names, so the directory has to come from the entry.
    const path = join(entry.parentPath, entry.name);
    // Compared as bytes, so that databases and other binary files are searched too. The program
    // may be running and delete a file meanwhile, which then counts as empty.
    const content = await readFile(path).catch(() => Buffer.alloc(0));
    if (content.includes(text)) found.push(path);
  }
  return found;
}

it('leads a newcomer with keys and clicks from the address to the inbox', async () => {
  const page = await setupWindow();
  // The page has already loaded, so its first address would be missed by the listener alone.
  const addresses = [page.url()];
  page.on('framenavigated', frame => addresses.push(frame.url()));

  await page.getByRole('heading', { name: 'Add your mailbox' }).waitFor();
  // Nothing is clicked first: this works only if the name field has the focus from the start.
  await page.keyboard.type('Nora Lind');
  await page.keyboard.press('Tab');
  await page.keyboard.type(email);
  await page.keyboard.press('Tab');
  await page.keyboard.type(misspelt);
  await page.keyboard.press('Enter');

  // Nobody knows the domain, and nothing answers at the usual names.
  await page.getByRole('heading', { name: 'Set up Account' }).waitFor();
  // Polled because the heading can appear before the guessed server has been filled in.
  await expect
    .poll(() => field(page, 'Incoming Mail', 'Server:').inputValue())
    .toBe('imap.fieldwork.example');
  expect(await page.getByRole('alert').innerText()).toContain('Check its spelling');
  await enterServer(page, 'Incoming Mail', server.imap);
  await enterServer(page, 'Outgoing Mail', server.smtp);
  const button = page.getByRole('button', { name: 'Connect Account' });
  const refused = page.getByRole('alert').waitFor();
  await button.click();
  // Process arguments can be read by others on the same machine, so the password must not be
  // handed over as one.
  expect(await commandLinesDuring(refused)).not.toContain(misspelt);
  expect(await page.getByRole('alert').innerText()).toContain('username and password. (IMAP)');
  // The refusal came from the incoming server, so only its password is marked.
  expect(await isInvalid(page, 'Incoming Mail', 'Password:')).toBe('true');
  expect(await isInvalid(page, 'Outgoing Mail', 'Password:')).toBe('false');
  const chosen = () => getSelection()!.toString().length;
  // As long as the whole password: all of it is selected, and typing would replace it.
  await expect.poll(() => page.evaluate(chosen)).toBe(misspelt.length);

  await page.getByRole('button', { name: 'View Log' }).click();
  const log = () => readFile(join(desktop, 'opened'), 'utf8').catch(() => '');
  // The file appears only when the script has run; until then the reading gives an empty text and
  // the poll goes on.
  await expect.poll(log, patiently).toContain('use an app password');
  expect(await log()).not.toContain(misspelt);

  // The first form gave the misspelt password to both servers, so each has to be corrected.
  await field(page, 'Incoming Mail', 'Password:').fill(password);
  await field(page, 'Outgoing Mail', 'Password:').fill(password);
  const accepted = page.getByRole('button', { name: 'Looks Good!' });
  await page.keyboard.press('Enter');
  expect(await commandLinesDuring(accepted.waitFor())).not.toContain(password);
  await accepted.click();

  const main = await client.window('default');
  await main.getByRole('option').filter({ hasText: 'Lunch' }).waitFor(patiently);
  await expect.poll(() => page.isClosed(), patiently).toBe(true);

  for (const secret of [password, misspelt]) {
    // Covers the page addresses and what the program printed; the next check covers its files.
    // Both come after the account has been stored and used.
    expect(addresses.join() + client.output).not.toContain(secret);
    expect(await filesWith(secret)).toEqual([]);
  }
});

it('renews the sign-in of an account, whose mail stays', async () => {
  const changed = 'copper-beech-0093';
  // Makes the stored password wrong, so that the account needs the new one.
  await server.changePassword(email, changed);
  const main = await client.window('default');
  const accounts = () => main.evaluate(() => AppEnv.config.get('accounts'));
  const [account] = await accounts();
  // Sends the account as the config holds it, which is what makes the window renew it rather than
  // begin with an empty form.
  await main.evaluate(existingAccountJSON => {
    window.quenbyHost!.send('command', 'application:add-account', { existingAccountJSON });
  }, account);
  const page = await setupWindow();
  // The first test found no password in the config directory, so this one was not read from a file
  // there. The next check makes sure that it does not travel in the load settings either.
  expect(await field(page, 'Incoming Mail', 'Password:').inputValue()).toBe(password);
  expect(JSON.stringify(await page.evaluate(() => AppEnv.getLoadSettings()))).not.toContain(
    password,
  );

  // Typed at once, it takes the place of the old one for both servers.
  await page.keyboard.type(changed);
  expect(await field(page, 'Outgoing Mail', 'Password:').inputValue()).toBe(changed);
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Successfully connected' }).waitFor();
  await expect.poll(() => page.isClosed(), patiently).toBe(true);
  // The same single id: the account was renewed, not added a second time.
  expect((await accounts()).map(({ id }: { id: string }) => id)).toEqual([account.id]);
  // Sent after the password change, so it can arrive only through the renewed sign-in, while the
  // earlier letter shows that the old mail is still there.
  server.deliver(email, letter('Dinner'));
  for (const subject of ['Lunch', 'Dinner']) {
    await main.getByRole('option').filter({ hasText: subject }).waitFor(patiently);
  }
});

it('lets those sign in whose username is not their address', async () => {
  const main = await client.window('default');
  // Without an existing account in the options, the window starts on a new one.
  await main.evaluate(() => window.quenbyHost!.send('command', 'application:add-account', {}));
  const page = await setupWindow();
  await page.getByLabel('Name:').fill('Nora Lind');
  await page.getByLabel('Email:').fill(orchard.email);
  await page.getByLabel('Password:').fill(password);
  await page.keyboard.press('Enter');
  await page.getByRole('alert').filter({ hasText: 'Could not sign in' }).waitFor();
  await page.getByRole('button', { name: 'Sign in with a different username' }).click();
  for (const group of ['Incoming Mail', 'Outgoing Mail']) {
    // Both start with the address, the name that was just refused.
    expect(await field(page, group, 'Username:').inputValue()).toBe(orchard.email);
    await field(page, group, 'Username:').fill(orchard.username);
  }
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Successfully connected' }).waitFor();
  await expect.poll(() => page.isClosed(), patiently).toBe(true);
});

it('says before anything is typed that passwords have no place, and stays open', async () => {
  // The new start has an empty config directory, so this client has no accounts, on which the last
  // check depends.
  await stop();
  await start({ keyring: false });
  const page = await setupWindow();
  const notice = page.getByRole('alert').filter({ hasText: 'such as GNOME Keyring' });
  await notice.waitFor();
  await page.getByLabel('Name:').fill('Nora Lind');
  await page.getByLabel('Email:').fill(email);
  await page.getByLabel('Password:').fill(password);
  const button = page.getByRole('button', { name: 'Continue' });
  await button.click();
  // The button is enabled again once the attempt is over; only then does it mean something that
  // the notice is still there.
  await expect.poll(() => button.isEnabled()).toBe(true);
  expect(await notice.isVisible()).toBe(true);
  // Node keeps the exit code null as long as the process runs.
  expect(client.process.exitCode).toBeNull();
  await press(page, 'Close');
  // With no account, closing the window quits the program, here with the exit code of a normal
  // end.
  expect(await client.ended).toBe(0);
});
