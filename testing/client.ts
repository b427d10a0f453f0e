import { execFile, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { chromium, type Browser, type Page } from 'playwright-core';
import { openedDebuggingPort } from '../host/chromium';
import { spawnTied, stopProcess } from './tied-process';

const root = fileURLToPath(new URL('..', import.meta.url));
const START_LIMIT_MS = 30_000;

export interface BuiltClient {
  /** The folder of the runnable program, with everything that belongs to it. */
  readonly path: string;
  remove(): Promise<void>;
}

/** Builds the program from the present sources, beside the one that somebody may be using. */
export async function buildClient(): Promise<BuiltClient> {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-build-'));
  const path = join(folder, 'dist');
  const env = { ...process.env, QUENBY_DIST: path };
  await promisify(execFile)(process.execPath, [join(root, 'scripts', 'build.mjs')], { env });
  return { path, remove: () => rm(folder, { recursive: true, force: true }) };
}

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

/** The real program as a process, whether it opens a window or not. */
export function spawnClient(options: ClientOptions): ClientProcess {
  const { program, configDir, args = [], env, workingDirectory } = options;
  const child = spawnTied(
    process.execPath,
    ['--no-warnings', join(program, 'main.js'), '--config-dir-path', configDir, ...args],
    {
      cwd: workingDirectory,
      env: { ...process.env, ...env },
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

export interface Client extends ClientProcess {
  readonly browser: Browser;
  /** The pages of all windows, also of those that are out of sight. */
  windows(): Page[];
  /** The page of the window with this key, as soon as its scripts have run. */
  window(key: string): Promise<Page>;
}

/** Starts the program and attaches to its windows. */
export async function startClient(options: ClientOptions): Promise<Client> {
  const profile = join(options.configDir, 'browser');
  // Left behind by an earlier start.
  await rm(join(profile, 'DevToolsActivePort'), { force: true });
  const client = spawnClient({ ...options, env: { ...options.env, QUENBY_DEBUGGING_PORT: '0' } });
  try {
    const port = await until(() => openedDebuggingPort(profile).catch(() => 0), client);
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const windows = () =>
      browser.contexts().flatMap(context => context.pages().filter(page => keyOf(page) !== null));
    return Object.assign(client, {
      browser,
      windows,
      async window(key: string) {
        const page = await until(
          () => windows().find(candidate => keyOf(candidate) === key),
          client,
        );
        await page.waitForLoadState();
        return page;
      },
      async stop() {
        await browser.close();
        await stopProcess(client.process);
      },
    });
  } catch (error) {
    await client.stop();
    throw error;
  }
}

function keyOf(page: Page): string | null {
  return new URL(page.url()).searchParams.get('window');
}

/** Tries again and again, but not after the program has ended. */
async function until<Result>(
  find: () => Result | Promise<Result>,
  client: ClientProcess,
): Promise<NonNullable<Result>> {
  for (const deadline = Date.now() + START_LIMIT_MS; Date.now() < deadline; await setTimeout(20)) {
    const found = await find();
    if (found) return found;
    if (client.process.exitCode !== null) break;
  }
  throw new Error(`The client did not get that far. It printed:\n${client.output}`);
}
