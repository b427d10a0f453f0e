/*
 * Runs the built program as a person would, on a display of the tests' own, and looks at its
 * windows, dialogs, files, output and exit codes. The build and the display are shared by the
 * tests, while each gets a new configuration path, which it fills beforehand to bring about a
 * certain start. Clients started here are stopped by their test or end by themselves; a program
 * that has started itself anew is reached through its configuration directory instead. Tests that
 * damage the program do so in a copy.
 */
import {
  chmod,
  cp,
  mkdir,
  mkdtemp,
  readFile,
  readdir,
  realpath,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  CONFIG_WITH_ACCOUNT,
  attachToClient,
  buildClient,
  desktopOfItsOwn,
  press,
  spawnClient,
  startClient,
  stopSuccessor,
  type BuiltClient,
  type ClientOptions,
} from '../../../testing/client';
import { startDisplay, type TestDisplay } from '../../../testing/display';
import { startNotificationService } from '../../../testing/notification-service';
import { startSessionBus } from '../../../testing/session-bus';
import { spawnTied } from '../../../testing/tied-process';

// Each test starts a whole program, some of them two, and single steps may already wait for 40
// seconds.
vi.setConfig({ testTimeout: 90_000 });

let program: BuiltClient;
let display: TestDisplay;
let configDir: string;

beforeAll(async () => {
  [program, display] = await Promise.all([buildClient(), startDisplay()]);
});
afterAll(async () => {
  await Promise.all([program.remove(), display.stop()]);
});
beforeEach(async () => {
  // The directory itself is not made yet, so that a test can choose between a first start and
  // prepared files. Its parent has room for other things of the test and goes away with it.
  configDir = join(await mkdtemp(join(tmpdir(), 'quenby-')), 'config');
});
afterEach(async () => {
  // Whatever still runs there must end first, or it could write into the folder while that is
  // being deleted.
  await stopSuccessor(configDir);
  await rm(join(configDir, '..'), { recursive: true, force: true, maxRetries: 5 });
});

/**
 * What a test passes replaces a whole field. Whoever gives an env must therefore name the display
 * again.
 */
const options = (more: Partial<ClientOptions> = {}): ClientOptions => ({
  program: program.path,
  configDir,
  env: { DISPLAY: display.name },
  ...more,
});
const until = (condition: () => unknown) =>
  expect.poll(condition, { timeout: 15_000 }).toBeTruthy();
/**
 * The mask drops the bits for the kind of file: 0o100600 becomes "600".
 */
const modeOf = async (path: string) => ((await stat(path)).mode & 0o777).toString(8);

it('begins in private files, with account setup', async () => {
  const client = await startClient(options());
  await client.window('onboarding');
  expect(await modeOf(configDir)).toBe('700');
  for (const name of await readdir(configDir)) {
    // Either 600 or 700: the owner can read and write, and group and others get nothing.
    expect(await modeOf(join(configDir, name)), name).toMatch(/^[67]00$/);
  }
  const [template, config] = await Promise.all(
    [join(program.path, 'dot-quenby'), configDir].map(async folder =>
      JSON.parse(await readFile(join(folder, 'config.json'), 'utf8')),
    ),
  );
  // The program notes there, too, which changes of its settings are behind it.
  expect(config).toMatchObject(template);
  await client.stop();
});

it('hands a second start to the first, with its paths as they were meant there', async () => {
  await mkdir(configDir, { recursive: true });
  await writeFile(join(configDir, 'config.json'), CONFIG_WITH_ACCOUNT);
  const client = await startClient(options());
  const page = await client.window('default');
  // The listeners must be there before the second start, or its messages could pass unheard.
  await page.evaluate(() => {
    const heard = ((window as any).heard = [] as unknown[]);
    for (const channel of ['mailto', 'mailfiles', 'openThreadFromWeb']) {
      window.quenbyHost!.on(channel, detail => heard.push([channel, detail]));
    }
  });
  // The temporary folder may be reached through a link, whereas a process sees the real path of
  // its working directory.
  const workingDirectory = await realpath(tmpdir());
  const second = spawnClient(
    options({
      args: ['mailto:ann@example.com?subject=Hi', './notes.txt', 'quenby://thread?subject=Hi'],
      workingDirectory,
    }),
  );
  // The second start ends with 1 although it has done its work, and its output must be this line
  // and nothing else.
  expect(await second.ended).toBe(1);
  expect(second.output).toBe('Exiting because another instance of the app is already running.\n');
  await expect
    // The window hears it when it has booted, which takes long on a busy machine.
    .poll(() => page.evaluate(() => (window as any).heard), { timeout: 40_000 })
    .toEqual([
      ['mailfiles', [join(workingDirectory, 'notes.txt')]],
      ['mailto', 'mailto:ann@example.com?subject=Hi'],
      ['openThreadFromWeb', 'quenby://thread?subject=Hi'],
    ]);
  await client.stop();
});

it('stays open when somebody closes the terminal in which they have started it', async () => {
  const bus = await startSessionBus();
  const start = `${process.execPath} scripts/start.mjs --config-dir-path ${configDir}`;
  // A build would end up here, and this program was made a moment ago.
  const { path, remove } = await program.copy();
  // "script" gives the command a terminal of its own, which the test can take away by killing it.
  const terminal = spawnTied('script', ['--quiet', '--command', start, '/dev/null'], {
    env: {
      ...process.env,
      ...desktopOfItsOwn(configDir),
      ...bus.env,
      DISPLAY: display.name,
      QUENBY_DIST: path,
      QUENBY_DEBUGGING_PORT: '0',
    },
    stdio: 'ignore',
  });
  // The program is no direct child of the test here, so it is found through its configuration
  // directory.
  const client = await attachToClient(configDir);
  const page = await client.window('onboarding');
  // With it goes its end of the line, and nobody there gets another signal.
  terminal.kill('SIGKILL');
  // A plain wait, since there is nothing to poll for: the page still answers right after the kill,
  // and the hang-up needs time to do its harm. If the program had ended, the next line would fail.
  await new Promise(resolve => setTimeout(resolve, 2000));
  expect(await page.evaluate('document.hasFocus()')).toBe(true);
  await client.browser.close();
  await stopSuccessor(configDir);
  await Promise.all([bus.stop(), remove()]);
});

it('waits unseen when it is started in the background', async () => {
  await mkdir(configDir, { recursive: true });
  await writeFile(join(configDir, 'config.json'), CONFIG_WITH_ACCOUNT);
  const client = await startClient(options({ args: ['--background'] }));
  const page = await client.window('default');
  const isVisible = () => page.evaluate(() => window.quenbyHost!.state.window.isVisible);
  // Once this further window is there, the start has gone on beyond the main window, which must
  // still be hidden.
  await client.window('emptyWindow-0');
  expect(await isVisible()).toBe(false);
  // A start without the option ends by itself, but makes the first program show its window.
  await spawnClient(options()).ended;
  await expect.poll(isVisible, { timeout: 10_000 }).toBe(true);
  await client.stop();
});

it('asks for files in the language of the person', async () => {
  await mkdir(configDir, { recursive: true });
  await writeFile(join(configDir, 'config.json'), '{"*": {"core": {"intl": {"language": "de"}}}}');
  const client = await startClient(options());
  const page = await client.window('onboarding');
  // Without "void" the evaluation would wait for the answer to the dialog, which is not given
  // until the next line.
  await page.evaluate(() => void window.quenbyHost!.invoke('dialog:open', {}));
  // The German label is the proof: in another language no such dialog would be found.
  await press(await client.dialog('Abbrechen'), 'Abbrechen');
  await client.stop();
});

it('shows the licences of all that it contains', async () => {
  const folder = join(configDir, '..');
  const opened = join(folder, 'opened');
  // Stands in for the desktop's opener and copies the file that it is given, so that the test can
  // read what the person would see.
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\ncp "$1" "${opened}"\n`);
  await chmod(join(folder, 'xdg-open'), 0o700);
  // The folder comes first, so this xdg-open is found before the system's.
  const PATH = `${folder}:${process.env.PATH}`;
  const client = await startClient(options({ env: { DISPLAY: display.name, PATH } }));
  const page = await client.window('onboarding');
  await page.evaluate(() => window.quenbyHost!.send('command', 'application:view-license'));
  // As long as nothing has been opened the read fails, which counts as empty text and is tried
  // again.
  await expect.poll(() => readFile(opened, 'utf8').catch(() => '')).toContain('better-sqlite3');
  await client.stop();
});

describe('without a place for its files', () => {
  // Nothing can be created below /dev/null, as it is no directory, whatever rights the user has.
  // This path hides the outer one within the group.
  const configDir = '/dev/null/quenby';

  it('says so by a notification', async () => {
    const bus = await startSessionBus({ keyring: false });
    const service = await startNotificationService(bus.address);
    const client = spawnClient(options({ configDir, env: { DISPLAY: display.name, ...bus.env } }));
    // The program has to be over before the notifications are looked at, so no polling is needed.
    expect(await client.ended).toBe(1);
    expect(client.output).toContain(configDir);
    expect(service.shown).toMatchObject([{ body: expect.stringContaining(`in ${configDir}.`) }]);
    service.stop();
    await bus.stop();
  });

  it('says so in a window where nothing shows notifications', async () => {
    // A temporary folder of its own lets the test find the one that the program makes for its
    // message, and see at the end that nothing is left.
    const TMPDIR = await mkdtemp(join(tmpdir(), 'quenby-'));
    const client = spawnClient(options({ configDir, env: { DISPLAY: display.name, TMPDIR } }));
    const folderOfBox = async () =>
      (await readdir(TMPDIR)).find(name => name.startsWith('quenby-box-'));
    await until(folderOfBox);
    // The window runs from that temporary folder, as the configuration directory cannot be used to
    // reach it.
    const windows = await attachToClient(join(TMPDIR, (await folderOfBox())!), client);
    await press(await windows.dialog(configDir), 'Quit');
    expect(await client.ended).toBe(1);
    expect(await readdir(TMPDIR)).toEqual([]);
    await rm(TMPDIR, { recursive: true });
  });
});

it('says what to do when Node is no longer the one for which the database was made', async () => {
  const other = await program.copy();
  const libraries = join(other.path, 'node_modules');
  const allOthers = join(other.path, '..', 'node_modules');
  // Node looks for packages in the parent folders, too. So all the others are still found one
  // level up, and the folder made anew below holds the database package alone.
  await rename(libraries, allOthers);
  const database = join(libraries, 'better-sqlite3');
  for (const part of ['package.json', 'lib']) {
    await cp(join(allOthers, 'better-sqlite3', part), join(database, part), { recursive: true });
  }
  await mkdir(join(database, 'build', 'Release'), { recursive: true });
  // The script part of the package is whole, but its native part is plain text, which cannot be
  // loaded.
  await writeFile(join(database, 'build', 'Release', 'better_sqlite3.node'), 'for another');

  const bus = await startSessionBus({ keyring: false });
  const service = await startNotificationService(bus.address);
  const env = { DISPLAY: display.name, ...bus.env };
  expect(await spawnClient(options({ program: other.path, env })).ended).toBe(1);
  expect(service.shown).toMatchObject([{ body: expect.stringContaining('Type npm start') }]);
  service.stop();
  await Promise.all([bus.stop(), other.remove()]);
});

it('asks what to do about broken settings, and leaves them alone when told to quit', async () => {
  const config = join(configDir, 'config.json');
  // The list is closed by the wrong bracket, so this is no JSON.
  const broken = '{"*": {"accounts": [}';
  await mkdir(configDir, { recursive: true });
  await writeFile(config, broken);

  const first = await startClient(options());
  await press(await first.dialog('Failed to load "config.json"'), 'Quit');
  expect(await first.ended).toBe(0);
  // Quitting must not cost the person the file, which they may still mend by hand.
  expect(await readFile(config, 'utf8')).toBe(broken);

  const second = await startClient(options());
  const question = await second.dialog('Failed to load "config.json"');
  await press(question, 'Try Again');
  // The file is as broken as before, so the same question comes again. Unless the old one is gone
  // first, the next search could find that instead.
  await until(() => question.isClosed());
  await press(await second.dialog('Failed to load "config.json"'), 'Reset Configuration');
  await second.window('onboarding');
  expect(JSON.parse(await readFile(config, 'utf8'))['*'].env).toBe('production');
  await second.stop();
});

it('says what is wrong with a missing engine', async () => {
  const other = await program.copy();
  await rm(join(other.path, 'drovan'));
  const client = await startClient(options({ program: other.path }));
  const dialog = await client.dialog('Quenby could not find the drovan process.');
  // Quitting is the one choice: without the engine there is nothing to try.
  expect(await dialog.getByRole('button').count()).toBe(1);
  await press(dialog, 'Quit');
  expect(await client.ended).toBe(0);
  await other.remove();
});

it('tells that the engine takes long, and what has gone wrong in the end', async () => {
  const other = await program.copy();
  const goOn = join(other.path, 'go-on');
  // This engine reports a migration, then waits until the test creates a file, and at last fails
  // with an error in JSON and code 1. So the test decides how long the migration takes.
  await writeFile(
    join(other.path, 'drovan'),
    `#!/bin/sh
    echo "Running Migration 7"
    while [ ! -e ${goOn} ]; do sleep 0.1; done
    printf '{"error": "The disk is broken", "error_service": "disk"}'
    exit 1`,
  );
  const client = await startClient(options({ program: other.path }));
  const status = await client.page(url => url.pathname === '/db-migration.html');
  // The page can exist before its window is shown, hence the polling.
  await expect
    .poll(() => status.evaluate(() => window.quenbyHost!.state.window), { timeout: 10_000 })
    .toMatchObject({ isVisible: true, bounds: { width: 350, height: 90 } });
  await writeFile(goOn, '');
  // The title is put together from both fields of the engine's answer, with the service "disk" in
  // capitals.
  const dialog = await client.dialog('Error: The disk is broken (DISK)');
  expect(status.isClosed()).toBe(true);
  await press(dialog, 'Quit');
  expect(await client.ended).toBe(0);
  await other.remove();
});

it('builds a broken mail database anew when it may', async () => {
  const database = join(configDir, 'larchfield.db');
  await mkdir(configDir, { recursive: true });
  // 20 characters a thousand times make 20,000 bytes, none of which look like the header of a
  // database.
  await writeFile(database, 'This is no database.'.repeat(1000));
  // A log beside the old database must not get in the way of the new one.
  await writeFile(`${database}-wal`, 'left behind');
  const first = await startClient(options());
  const dialog = await first.dialog('We encountered a problem with your local email database.');
  await press(dialog, 'Rebuild');
  // The first program ends without an error, and another takes its place under the same
  // configuration directory.
  expect(await first.ended).toBe(0);

  const successor = await attachToClient(configDir);
  await successor.window('onboarding');
  // A SQLite file begins with these 15 characters, so the text from above has been replaced.
  expect((await readFile(database)).subarray(0, 15).toString()).toBe('SQLite format 3');
  await successor.browser.close();
});

it('builds the mail database of a newer version anew without a question', async () => {
  await mkdir(configDir, { recursive: true });
  const newer = new Sqlite(join(configDir, 'larchfield.db'));
  // SQLite keeps this number in the file itself. An otherwise empty database is enough to pass for
  // one of a newer version.
  newer.pragma('user_version = 1000');
  newer.close();
  // No button is pressed here: a question would keep the program open, and the test would run out
  // of time.
  expect(await spawnClient(options()).ended).toBe(0);
  const successor = await attachToClient(configDir);
  await successor.window('onboarding');
  await successor.browser.close();
});

it('tells once of what a reset could not delete', async () => {
  await mkdir(configDir);
  // Written by hand in place of a reset that has failed, as the next start would find it.
  await writeFile(join(configDir, 'reset-failure.txt'), 'The disk is read-only');
  const client = await startClient(options());
  const dialog = await client.dialog(`Please delete the folder ${configDir} manually.`);
  expect(await dialog.getByText('The disk is read-only').isVisible()).toBe(true);
  // The note is gone while the dialog is still open, so a later start has nothing to tell.
  expect(await readdir(configDir)).not.toContain('reset-failure.txt');
  await client.stop();
});
