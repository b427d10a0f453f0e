import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { TaskJSON } from '../engine/model-json';
import type { MailServer, TestAccount } from './mail-server';
import { spawnTied } from './tied-process';

const root = fileURLToPath(new URL('..', import.meta.url));
/** Where the whole program lies ready, as `npm test` leaves it for all files. */
const built = process.env.QUENBY_BUILT_CLIENT;

let program: Promise<string> | undefined;

/** The path of the engine's program. Where none lies ready, each test file builds its own. */
export async function engineProgram(): Promise<string> {
  if (built) return join(built, 'drovan');
  return (program ??= buildProgram());
}

async function buildProgram(): Promise<string> {
  // Below node_modules, where the program finds its libraries.
  const folder = `${root}node_modules/.cache/quenby/engine-${randomUUID()}`;
  await promisify(execFile)(process.execPath, [`${root}scripts/build-engine.mjs`, folder]);
  return `${folder}/drovan`;
}

/** At the end of a test file that has started engines. */
export async function removeEngineProgram(): Promise<void> {
  if (program) await rm(dirname(await program), { recursive: true });
  program = undefined;
}

/** An account line for the test mail server. */
export function engineAccount(
  server: MailServer,
  { email, password }: TestAccount = server.accounts[0],
  settings: Readonly<Record<string, unknown>> = {},
) {
  return {
    id: email.replace(/\W/g, ''),
    name: email.replace(/@.*/, ''),
    provider: 'imap',
    emailAddress: email,
    aliases: [] as string[],
    settings: {
      imap_host: server.imap.host,
      imap_port: server.imap.port,
      imap_username: email,
      imap_password: password,
      imap_security: 'none',
      smtp_host: server.smtp.host,
      smtp_port: server.smtp.port,
      smtp_username: email,
      smtp_password: password,
      smtp_security: 'none',
      todo_sync: true,
      ...settings,
    },
    __cls: 'Account',
  };
}

export type EngineAccount = ReturnType<typeof engineAccount>;

/** A line of the engine about changed objects. */
export interface EngineLine {
  readonly type: string;
  readonly modelClass: string;
  // The tests know what the objects of each class hold.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  readonly modelJSONs: readonly any[];
}

export interface EngineOptions {
  readonly configDir: string;
  readonly account?: EngineAccount;
  readonly mode?: 'sync' | 'test' | 'reset' | 'migrate';
  /** False: the lines are thrown away. To read them all would slow down what is being measured. */
  readonly keepsLines?: boolean;
  /** The hosted service, and the token of whoever is signed in there. */
  readonly service?: { readonly address: string; readonly token: string };
  /** Further variables of its environment. */
  readonly env?: Readonly<Record<string, string>>;
}

export interface EngineEnd {
  readonly code: number | null;
  readonly signal: string | null;
  /** Everything after the last line. */
  readonly final: string;
  readonly standardError: string;
}

/** The real engine as a process of its own, spoken to as the client does. */
export class TestEngine {
  readonly lines: EngineLine[] = [];
  readonly ended: Promise<EngineEnd>;
  private rest = '';
  private readonly waiters = new Set<() => void>();

  private constructor(
    private readonly child: ReturnType<typeof spawnTied>,
    private readonly accountId = '',
    keepsLines = true,
  ) {
    let standardError = '';
    if (keepsLines) child.stdout!.setEncoding('utf8').on('data', (text: string) => this.take(text));
    else child.stdout!.resume();
    child.stderr!.setEncoding('utf8').on('data', (text: string) => (standardError += text));
    this.ended = once(child, 'close').then(([code, signal]) => {
      for (const check of this.waiters) check();
      return { code, signal, final: this.rest, standardError } as EngineEnd;
    });
  }

  static async start(options: EngineOptions): Promise<TestEngine> {
    const { configDir, account, mode = 'sync', keepsLines, service, env } = options;
    const IDENTITY_SERVER = service?.address ?? 'http://127.0.0.1:9';
    const child = spawnTied(await engineProgram(), ['--mode', mode], {
      env: { ...process.env, ...env, CONFIG_DIR_PATH: configDir, IDENTITY_SERVER },
      stdio: ['pipe', 'pipe', 'pipe'],
    });
    child.stdin!.on('error', () => undefined);
    const engine = new TestEngine(child, account?.id, keepsLines);
    if (!account) return engine;
    await once(child.stdout!, 'data');
    engine.send(account);
    engine.send(service ? { id: 'ann', token: service.token } : null);
    return engine;
  }

  send(message: object | null): void {
    this.child.stdin!.write(`${JSON.stringify(message)}\n`);
  }

  /** Hands over a task as the client does. Returns its id. */
  queue(className: string, fields: object): string {
    const id = `local-${randomUUID().slice(0, 13)}`;
    const task = { id, aid: this.accountId, status: 'local', ...fields, __cls: className };
    this.send({ type: 'queue-task', task });
    return id;
  }

  /** Hands over a task and waits for its end. */
  perform(className: string, fields: object): Promise<TaskJSON> {
    return this.endOf(this.queue(className, fields));
  }

  endOf(taskId: string, limit = 20_000): Promise<TaskJSON> {
    const isOver = ({ id, status }: TaskJSON) =>
      id === taskId && (status === 'complete' || status === 'cancelled');
    return this.waitForObject('Task', isOver, limit);
  }

  /** The first line that fits, from those that came already or will come. */
  async waitFor(fits: (line: EngineLine) => boolean, limit = 10_000): Promise<EngineLine> {
    let timer: NodeJS.Timeout | undefined;
    let check = () => {};
    try {
      return await new Promise<EngineLine>((resolve, reject) => {
        check = () => {
          const line = this.lines.find(fits);
          if (line) resolve(line);
          else if (this.hasEnded) reject(new Error(`The engine ended: ${this.rest}`));
        };
        timer = setTimeout(() => reject(new Error('The engine did not print that line')), limit);
        this.waiters.add(check);
        check();
      });
    } finally {
      clearTimeout(timer);
      this.waiters.delete(check);
    }
  }

  /** The first object of a class that fits. */
  async waitForObject<T = Record<string, unknown>>(
    modelClass: string,
    fits: (object: T) => boolean = () => true,
    limit?: number,
  ): Promise<T> {
    const line = await this.waitFor(
      line => line.modelClass === modelClass && line.modelJSONs.some(fits),
      limit,
    );
    return line.modelJSONs.find(fits) as T;
  }

  /** For what the system knows of the process. */
  get pid(): number {
    return this.child.pid!;
  }

  /** Leaves the engine without a client. */
  closeInput(): void {
    this.child.stdin!.end();
  }

  async kill(signal: 'SIGTERM' | 'SIGKILL' = 'SIGTERM'): Promise<EngineEnd> {
    this.child.kill(signal);
    return this.ended;
  }

  private get hasEnded(): boolean {
    return this.child.exitCode !== null || this.child.signalCode !== null;
  }

  private take(text: string): void {
    const lines = (this.rest + text).split('\n');
    this.rest = lines.pop()!;
    for (const line of lines) {
      if (line.startsWith('{')) this.lines.push(JSON.parse(line) as EngineLine);
    }
    for (const check of this.waiters) check();
  }
}

export const startEngine = TestEngine.start;
