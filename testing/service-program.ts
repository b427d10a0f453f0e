import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { placesOf } from '../app/src/config/service-places';
import { findFreePorts } from './free-port';
import type { MailServer, TestAccount } from './mail-server';
import { spawnTied } from './tied-process';

const root = fileURLToPath(new URL('..', import.meta.url));

interface Place {
  /** The folder of the built programs. */
  readonly program: string;
  readonly dataFolder: string;
  readonly port: number;
  readonly env?: Readonly<Record<string, string>>;
}

/** The hosted service as a process of its own, with its commands. */
export class ServiceProgram {
  readonly site: string;
  /** What it has printed since it was started last. */
  output = '';
  private process: ReturnType<typeof spawnTied> | undefined;

  constructor(private readonly place: Place) {
    this.site = `http://127.0.0.1:${place.port}`;
  }

  /** Resolves when it answers. */
  async start(options: readonly string[] = []): Promise<void> {
    this.output = '';
    const child = spawnTied(
      process.execPath,
      [...this.command, '--port', `${this.place.port}`, ...options],
      {
        stdio: ['ignore', 'pipe', 'inherit'],
        // In a group of its own, as terminals start programs.
        detached: true,
        env: { ...process.env, ...this.place.env },
      },
    );
    this.process = child;
    const ended = once(child, 'exit').then(() => {
      throw new Error(`The service did not start: ${this.output}`);
    });
    ended.catch(() => undefined);
    child.stdout!.setEncoding('utf8').on('data', text => (this.output += text));
    while (!this.output.includes(this.site)) {
      await Promise.race([once(child.stdout!, 'data'), ended]);
    }
  }

  /** For what the system knows of the process. */
  get pid(): number {
    return this.process!.pid!;
  }

  /** As Ctrl+C does it: whatever shares the group of processes gets the signal as well. */
  async stop(signal: 'SIGTERM' | 'SIGKILL' = 'SIGTERM'): Promise<void> {
    const child = this.process;
    this.process = undefined;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = once(child, 'exit');
    process.kill(-child.pid!, signal);
    await ended;
  }

  /** One of the service's commands, beside the running one. Gives what it has printed. */
  async run(args: readonly string[], input: string): Promise<string> {
    const running = promisify(execFile)(process.execPath, [...this.command, ...args], {
      env: { ...process.env, ...this.place.env },
    });
    running.child.stdin!.end(`${input}\n`);
    return (await running).stdout;
  }

  async addPerson({ email, password }: TestAccount, name: string): Promise<void> {
    await this.run(['person', email, '--name', name], password);
  }

  async addMailbox({ imap, smtp }: MailServer, { email, password }: TestAccount, owner: string) {
    const servers = [
      ...['--imap', `plain://${imap.host}:${imap.port}`],
      ...['--smtp', `plain://${smtp.host}:${smtp.port}`],
    ];
    await this.run(['mailbox', email, '--for', owner, ...servers], password);
  }

  private get command(): string[] {
    const { program, dataFolder } = this.place;
    return ['--no-warnings', join(program, 'service', 'main.js'), '--data', dataFolder];
  }
}

/** With room for the other parts of the service beside it. */
export function findServicePort(): Promise<number> {
  const { trackingHost, mail } = placesOf('http://127.0.0.1:1000');
  const { imapPort, smtpPort, sievePort } = mail;
  const others = [Number(trackingHost.split(':')[1]), imapPort, smtpPort, sievePort];
  return findFreePorts([1000, ...others].map(port => port - 1000));
}

interface BuiltPrograms {
  readonly path: string;
  remove(): Promise<void>;
}

/** The service, with the engine that it starts. */
export async function buildServicePrograms(): Promise<BuiltPrograms> {
  const built = process.env.QUENBY_BUILT_CLIENT;
  if (built) return { path: built, remove: async () => undefined };
  // Below node_modules, where the programs find their libraries.
  const folder = `${root}node_modules/.cache/quenby/service-${randomUUID()}`;
  await Promise.all(
    ['build-engine', 'build-service'].map(script =>
      promisify(execFile)(process.execPath, [`${root}scripts/${script}.mjs`, folder]),
    ),
  );
  return { path: folder, remove: () => rm(folder, { recursive: true, force: true }) };
}
