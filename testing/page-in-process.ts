import { EventEmitter } from 'node:events';
import { appendFileSync, readFileSync } from 'node:fs';
import { chmod, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { vi } from 'vitest';
import { ConfigPersistenceManager } from '../app/src/browser/config-persistence-manager';
import { Config } from '../app/src/config/config';
import { configSchema } from '../app/src/config/config-schema';
import type { AppEnvironment, ErrorMessage } from '../app/src/global/app-env';
import type { CredentialChange } from '../app/src/platform/application-requests';
import type { PageHost, PrepareUnload } from '../app/src/platform/host-page';
import { answerEngineRequests } from '../host/child-processes/engine-requests';
import { Engines } from '../host/child-processes/engines';
import type { HostWindow } from '../host/contract';
import { DatabaseReaders } from '../host/database/database-readers';
import { answerFileRequests } from '../host/files/page-files';
import type { EngineLineName } from '../app/src/platform/host-requests';
import { OpenPlaces } from '../host/files/open-places';
import { TemporaryFolder } from '../host/files/temporary-folder';
import { answerHttpRequests } from '../host/http-client';
import { textOfValue, valueOfText } from '../host/messages/copies';
import type { PageLink, WindowHandler } from '../host/page-link';
import { PageServices } from '../host/page-services';
import { ModelDatabase } from './model-database';
import { buildNodeProgram, type NodeProgram } from './node-program';

const sources = fileURLToPath(new URL('../app', import.meta.url));

export interface PageOptions {
  /** "default" is the main window. */
  readonly windowType?: string;
  readonly settings?: Readonly<Record<string, unknown>>;
  /** Passwords by name. */
  readonly secrets?: Record<string, string>;
  /** A folder with another engine than the obedient one. */
  readonly engineFolder?: string;
}

/**
 * What the modules of a window find around them: real settings, and the host's real database
 * readers, engines, files and requests. Only the window is missing: they run in the test's own
 * process. To be opened before they are imported, since stores look around when they load.
 */
export class PageInProcess {
  readonly config: Config;
  /** What the page has told the main process of the client. */
  readonly sent: [channel: string, ...args: any[]][] = [];
  readonly dialogs: ErrorMessage[] = [];
  readonly reported: unknown[] = [];
  readonly secrets: Record<string, string>;
  readonly beforeUnload: PrepareUnload[] = [];
  readonly readyToUnload: (() => void)[] = [];
  openWindowCount = 1;
  private readonly window = new EventEmitter();
  private readonly timers = new Set<NodeJS.Timeout>();
  private isClosed = false;
  private readonly temporary = new TemporaryFolder();
  private readonly handlers = new Map<string, WindowHandler>();
  private readonly engines: Engines;
  private readonly readers: DatabaseReaders;

  private constructor(
    readonly folder: string,
    private readonly persistence: ConfigPersistenceManager,
    reader: NodeProgram,
    options: PageOptions,
  ) {
    const { windowType = 'default', secrets = {}, engineFolder = folder } = options;
    this.secrets = secrets;
    const configDirPath = folder;
    const surroundings = { configDirPath, resourcePath: engineFolder, log: () => {} };
    this.engines = new Engines(surroundings);
    this.readers = new DatabaseReaders({
      programPath: reader.path,
      databasePath: this.databasePath,
    });
    this.answerRequests(new OpenPlaces({ ...surroundings, temporaryPath: this.temporary.path }));

    // The editor asks on which system it runs as soon as it is loaded.
    const navigator = { platform: 'Linux x86_64', userAgent: '' };
    vi.stubGlobal('window', { quenbyHost: this.host(windowType), navigator });
    const { setTimeout } = globalThis;
    vi.stubGlobal('setTimeout', (...args: Parameters<typeof setTimeout>) => {
      const timer = setTimeout(...args);
      this.timers.add(timer);
      return timer;
    });
    this.config = this.configOfWindow();
    this.config.setSchema(undefined, structuredClone(configSchema()));
    vi.stubGlobal('AppEnv', this.environment(windowType));
  }

  static async open(options: PageOptions = {}): Promise<PageInProcess> {
    const folder = await mkdtemp(join(tmpdir(), 'quenby-page-'));
    const persistence = new ConfigPersistenceManager({
      configDirPath: folder,
      resourcePath: sources,
      dialogs: { messageBox: () => Promise.reject(new Error('No box was expected')) },
      quit: () => {},
    });
    await persistence.load();
    for (const [key, value] of Object.entries(options.settings ?? {})) {
      persistence.setRawValue(key, value);
    }
    new ModelDatabase(folder).close();
    await mkdir(join(folder, 'files'));
    await writeFile(join(folder, 'drovan'), OBEDIENT_ENGINE);
    await chmod(join(folder, 'drovan'), 0o700);
    return new PageInProcess(folder, persistence, await reader(), options);
  }

  get databasePath(): string {
    return join(this.folder, 'larchfield.db');
  }

  /** The settings as another window sees them. */
  configOfWindow(): Config {
    const config = new Config(this.persistence, error => this.reported.push(error));
    config.load();
    return config;
  }

  /** As the main process does. */
  tell(channel: string, ...args: unknown[]): void {
    this.window.emit(channel, ...(copyOf(args) as unknown[]));
  }

  /** Lets the main process answer what it otherwise cannot here. */
  answer(channel: string, answer: (...args: any[]) => unknown): void {
    this.handlers.set(channel, (_window, ...args) => answer(...args));
  }

  /** Everything that engines were told, in order; their process ids stand in between. */
  toldToEngines(): any[] {
    const lines = readFileSync(join(this.folder, 'input.log'), 'utf8').trim().split('\n');
    return lines.filter(Boolean).map(line => JSON.parse(line));
  }

  /** Nothing goes on in a page that has closed; its modules are still in this process. */
  async close(): Promise<void> {
    this.isClosed = true;
    this.window.removeAllListeners();
    for (const timer of this.timers) clearTimeout(timer);
    await Promise.all([this.engines.endAll(), this.readers.close()]);
    vi.unstubAllGlobals();
    await this.temporary.remove();
    for (const folder of [this.folder, this.temporary.path]) {
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    }
  }

  private answerRequests(places: OpenPlaces) {
    appendFileSync(join(this.folder, 'input.log'), '');
    const hostWindow = Object.assign(new EventEmitter(), {
      id: 1,
      send: (channel: string, ...args: unknown[]) => this.tell(channel, ...args),
    }) as unknown as HostWindow;
    const onPage: PageLink['onPage'] = (channel, handler) => this.handlers.set(channel, handler);
    const pages = new PageServices({ onPage } as PageLink, () => hostWindow);
    answerEngineRequests(pages, this.engines);
    onPage('drovan-bridge-rebroadcast-to-all', (_window, line: string | EngineLineName) => {
      const text = typeof line === 'string' ? line : this.engines.takeLine(line);
      this.sent.push(['drovan-bridge-rebroadcast-to-all', text]);
    });
    answerFileRequests(pages, places, this.temporary);
    answerHttpRequests(pages);
    pages.answer('database:open', (window, options) => this.readers.open(window.id, options));
    pages.answer('database:query', (window, sql, values = [], isBackground = false) =>
      this.readers.query(window.id, isBackground ? 'background' : 'foreground', { sql, values }),
    );
    onPage('credentials:read', () => this.secrets);
    onPage('credentials:obstacle', () => null);
    onPage('credentials:change', (_window, { set, remove = [] }: CredentialChange) => {
      Object.assign(this.secrets, set);
      for (const name of remove) delete this.secrets[name];
    });
  }

  private host(windowType: string): PageHost {
    const page = this;
    const call = (channel: string, args: unknown[]) =>
      this.handlers.get(channel)!(1, ...(copyOf(args) as unknown[]));
    return {
      boot: {
        platform: 'linux',
        paths: { temp: this.temporary.path },
        environment: {},
        loadSettings: { windowType },
      },
      state: {
        get openWindowCount() {
          return page.openWindowCount;
        },
      },
      send(channel: string, ...args: unknown[]) {
        if (page.handlers.has(channel)) call(channel, args);
        else page.sent.push([channel, ...args]);
      },
      async invoke(channel: string, ...args: unknown[]) {
        const answer = page.isClosed ? undefined : call(channel, args);
        await Promise.resolve(answer).catch(() => {});
        // Nobody in a page that has closed hears how it ended.
        return page.isClosed ? new Promise(() => {}) : copyOf(await answer);
      },
      on: (channel: string, listener: (...args: unknown[]) => void) => {
        this.window.on(channel, listener);
        return () => this.window.off(channel, listener);
      },
    } as unknown as PageHost;
  }

  private environment(windowType: string): Partial<AppEnvironment> {
    const reportError = (error: unknown) => void this.reported.push(error);
    return {
      config: this.config,
      savedState: {},
      errorLogger: { reportError },
      reportError,
      getWindowType: () => windowType,
      getConfigDirPath: () => this.folder,
      isMainWindow: () => windowType === 'default',
      isEmptyWindow: () => windowType === 'emptyWindow',
      inDevMode: () => false,
      inSpecMode: () => false,
      onBeforeUnload: callback => void this.beforeUnload.push(callback),
      onReadyToUnload: callback => void this.readyToUnload.push(callback),
      showErrorDialog: async message => void this.dialogs.push(message),
    };
  }
}

/**
 * Writes down what it is told, and does what the tests want: prints a text, or ends. Like the real
 * one it needs a moment to stop, and no longer listens then.
 */
const OBEDIENT_ENGINE = `#!${process.execPath}
const { appendFileSync } = require('fs');
const note = text => appendFileSync(process.env.CONFIG_DIR_PATH + '/input.log', text + '\\n');
const isReset = process.argv.includes('reset');
note(JSON.stringify({ pid: process.pid, args: process.argv.slice(2) }));
process.stdout.write('Waiting for account\\n');
let count = 0;
let isEnding = false;
process.once('SIGTERM', () => {
  isEnding = true;
  setTimeout(() => process.kill(process.pid, 'SIGTERM'), 100);
});
require('readline').createInterface({ input: process.stdin }).on('line', line => {
  if (isEnding) return;
  note(line);
  const { print, end } = JSON.parse(line) ?? {};
  if (print) process.stdout.write(print);
  if (end !== undefined) process.exit(end);
  if (isReset && ++count === 2) process.stdout.write('{}', () => process.exit());
}).on('close', () => process.exit());
`;

/** Readers and engines are processes of their own, on a machine that may be busy. */
export function eventually<Result>(check: () => Result): Promise<Awaited<Result>> {
  return vi.waitFor(check, { timeout: 10_000 }) as Promise<Awaited<Result>>;
}

let builtReader: Promise<NodeProgram> | undefined;

/** Built once for each test file. */
function reader(): Promise<NodeProgram> {
  return (builtReader ??= buildNodeProgram('host/database/reader.ts'));
}

/** At the end of a test file that has opened pages. */
export async function removePagePrograms(): Promise<void> {
  await (await builtReader)?.remove();
}

const base64 = {
  encode: (bytes: Uint8Array) => Buffer.from(bytes).toString('base64'),
  decode: (text: string) => new Uint8Array(Buffer.from(text, 'base64')),
};

/** What arrives at the other process. */
function copyOf(value: unknown): unknown {
  return valueOfText(textOfValue(value, base64), base64);
}
