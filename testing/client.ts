import { execFile, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync } from 'node:fs';
import { mkdtemp, readFile, readdir, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { chromium, type Browser, type Page } from 'playwright-core';
import { openedDebuggingPort } from '../host/chromium';
import { spawnTied, stopProcess } from './tied-process';

const root = fileURLToPath(new URL('..', import.meta.url));
const LIMIT_MS = 60_000;

export interface BuiltClient {
  /** The folder of the runnable program, with everything that belongs to it. */
  readonly path: string;
  /** Another one that a test may change. */
  copy(): Promise<BuiltClient>;
  remove(): Promise<void>;
}

/**
 * Builds the program from the present sources, beside the one that somebody may be using.
 *
 * @param packages a folder with further feature packages to be built in
 */
export async function buildClient(packages = ''): Promise<BuiltClient> {
  const built = process.env.QUENBY_BUILT_CLIENT;
  if (built && !packages) return sharedClient(built);
  const client = await folderForClient();
  const env = { ...process.env, QUENBY_DIST: client.path, QUENBY_TEST_PACKAGES: packages };
  await promisify(execFile)(process.execPath, [join(root, 'scripts', 'build.mjs')], { env });
  return client;
}

async function folderForClient(): Promise<BuiltClient> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-build-'));
  const path = join(folder, 'dist');
  return {
    ...sharedClient(path),
    remove: () => rm(folder, { recursive: true, force: true }),
  };
}

/** A program that others use as well: it stays as it is. */
function sharedClient(path: string): BuiltClient {
  return {
    path,
    async copy() {
      const other = await folderForClient();
      // At once: file by file, as the other function does it, thousands of them take seconds.
      cpSync(path, other.path, { recursive: true, verbatimSymlinks: true });
      // A program in the project's own folder finds the libraries without that.
      const libraries = join(other.path, 'node_modules');
      if (!existsSync(libraries)) await symlink(join(root, 'node_modules'), libraries);
      return other;
    },
    remove: async () => undefined,
  };
}

/** Of those who know the program: a tip opens above the window when the pointer comes to its control. */
export const SEEN_TIPS = [
  ...['ThreadSearchBar', 'ModeToggle', 'ToolbarSnooze', 'SendLaterButton', 'OpenTrackingButton'],
  ...['LinkTrackingButton', 'SendRemindersComposerButton', 'SendRemindersPopoverButton'],
  ...['GrammarCheckToggle', 'ActivityListButton'],
];

/** The settings of somebody who has set up an account, whose server does not answer. */
export const CONFIG_WITH_ACCOUNT = JSON.stringify({
  '*': {
    core: { tutorial: { seen: SEEN_TIPS } },
    accounts: [
      {
        __cls: 'Account',
        id: 'a',
        name: 'Ann',
        emailAddress: 'ann@example.com',
        provider: 'imap',
        settings: { imap_host: '127.0.0.1', imap_port: 9, smtp_host: '127.0.0.1', smtp_port: 9 },
      },
    ],
  },
});

export interface ClientOptions {
  /** The folder of a built client. */
  readonly program: string;
  readonly configDir: string;
  readonly args?: readonly string[];
  /** Names the display, and the session bus when passwords are to be stored. */
  readonly env: Readonly<Record<string, string>>;
  readonly workingDirectory?: string;
}

export interface ClientProcess {
  readonly process: ChildProcess;
  /** All that it has printed so far. */
  readonly output: string;
  /** Resolves with its exit status. */
  readonly ended: Promise<number | null>;
  stop(): Promise<void>;
}

/** Keeps the program away from the desktop of whoever runs it for a test or trial. */
export function desktopOfItsOwn(configDir: string): Readonly<Record<string, string>> {
  const folder = join(configDir, 'desktop');
  return {
    XDG_CONFIG_HOME: join(folder, 'config'),
    XDG_DATA_HOME: join(folder, 'data'),
    XDG_CURRENT_DESKTOP: '',
    DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
  };
}

/** The real program as a process, whether it opens a window or not. */
export function spawnClient(options: ClientOptions): ClientProcess {
  const { program, configDir, args = [], env, workingDirectory } = options;
  const child = spawnTied(
    process.execPath,
    ['--no-warnings', join(program, 'main.cjs'), '--config-dir-path', configDir, ...args],
    {
      cwd: workingDirectory,
      env: {
        ...process.env,
        ...desktopOfItsOwn(configDir),
        ...env,
        QUENBY_DEBUGGING_PORT: '0',
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  );
  let output = '';
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', text => (output += text));
  }
  return {
    process: child,
    get output() {
      return output;
    },
    ended: once(child, 'close').then(([status]) => status),
    stop: () => stopProcess(child),
  };
}

export interface ClientWindows {
  readonly browser: Browser;
  /** The pages of all windows, also of those that are out of sight. */
  windows(): Page[];
  /** The page of the window with this key, as soon as it is there. */
  window(key: string): Promise<Page>;
  /** The window of its own in which the program says this. */
  dialog(text: string): Promise<Page>;
  /** The first page whose address is the one wanted, as soon as it is there. */
  page(isWanted: (url: URL) => boolean): Promise<Page>;
}

export interface Client extends ClientProcess, ClientWindows {}

/** Starts the program and attaches to its windows. */
export async function startClient(options: ClientOptions): Promise<Client> {
  const client = spawnClient(options);
  try {
    const windows = await attachToClient(options.configDir, client);
    return Object.assign(client, windows, {
      async stop() {
        await windows.browser.close();
        await stopProcess(client.process);
      },
    });
  } catch (error) {
    await client.stop();
    throw error;
  }
}

/** Attaches to whichever program works with a configuration directory, or soon will. */
export async function attachToClient(
  configDir: string,
  client?: ClientProcess,
): Promise<ClientWindows> {
  const browser = await until(client, () => attachedBrowser(join(configDir, 'browser')));
  const pages = () => browser.contexts().flatMap(context => context.pages());
  const page = async (isWanted: (url: URL) => boolean) => {
    const found = await until(client, () => pages().find(each => isWanted(new URL(each.url()))));
    await found.waitForLoadState();
    return found;
  };
  return {
    browser,
    windows: () => pages().filter(page => keyOf(new URL(page.url())) !== null),
    window: key => page(url => keyOf(url) === key),
    dialog: text =>
      until(client, async () => {
        const dialogs = pages().filter(each => new URL(each.url()).pathname.startsWith('/dialog'));
        const found = await Promise.all(
          dialogs.map(each =>
            each
              .getByText(text)
              .isVisible()
              .catch(() => false),
          ),
        );
        return dialogs[found.indexOf(true)];
      }),
    page,
  };
}

const keyOf = (url: URL) => url.searchParams.get('window');

/** Null while there is none; the port may still be that of an earlier one. */
async function attachedBrowser(profile: string): Promise<Browser | null> {
  try {
    const port = await openedDebuggingPort(profile);
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: 5000 });
    // Without a listener the tool itself lets pages go, sometimes before the program has refused it.
    for (const context of browser.contexts()) context.on('dialog', () => {});
    return browser;
  } catch {
    return null;
  }
}

/** Presses a button whose window may be gone before the click has been reported. */
export async function press(page: Page, name: string): Promise<void> {
  const button = page.getByRole('button', { name, exact: true });
  await button.waitFor();
  await button.click().catch(error => {
    if (!page.isClosed()) throw error;
  });
}

/** Ends the processes that show the windows, as a system does that is short of memory. */
export async function killChromium({ process: { pid } }: ClientProcess): Promise<void> {
  const children = await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8');
  for (const child of children.trim().split(' ')) {
    // Some of them only live for a moment.
    const command = await readFile(`/proc/${child}/cmdline`, 'utf8').catch(() => '');
    if (command.includes('chromium')) process.kill(Number(child), 'SIGKILL');
  }
}

/** Ends the program that took the place of one that a test had started. */
export async function stopSuccessor(configDir: string): Promise<void> {
  for (const pid of await readdir('/proc')) {
    if (!/^\d+$/.test(pid)) continue;
    const command = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '');
    if (!command.includes('main.cjs') || !command.includes(configDir)) continue;
    process.kill(Number(pid));
    while ((await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')) !== '') {
      await setTimeout(20);
    }
  }
}

/** Tries again and again, but not after the program has ended. */
async function until<Result>(
  client: ClientProcess | undefined,
  find: () => Result | Promise<Result>,
): Promise<NonNullable<Result>> {
  for (const deadline = Date.now() + LIMIT_MS; Date.now() < deadline; await setTimeout(20)) {
    const found = await find();
    if (found) return found;
    if (client && client.process.exitCode !== null) break;
  }
  throw new Error(`The client did not get that far. It printed:\n${client?.output ?? ''}`);
}
