import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type {
  EngineLineName,
  EngineOptions,
  EngineOutcome,
} from '../../app/src/platform/host-requests';
import type { EngineMode, HostEngines, MigrationOptions } from '../contract';
import { EngineRun } from './engine-run';
import { SaidLines } from './said-lines';

export interface EngineSurroundings {
  readonly configDirPath: string;
  readonly resourcePath: string;
  log(message: string, error?: unknown): void;
}

/** A quitting program doesn't wait longer; an engine that is still sending mail finishes alone. */
const FAREWELL_MS = 1000;

/** The sync engine's processes: the only place that knows how Drovan is started. */
export class Engines implements HostEngines {
  readonly saidLines = new SaidLines();
  private readonly running = new Map<ChildProcess, EngineMode>();
  private isClosed = false;

  constructor(private readonly surroundings: EngineSurroundings) {}

  /** Starts an engine that runs until it is killed. */
  start(options: EngineOptions): EngineRun {
    return new EngineRun(this.spawn('sync', options), options, this.surroundings.log);
  }

  /** Rejects only when the engine could not be started. */
  async run(
    mode: Exclude<EngineMode, 'sync'>,
    options: EngineOptions | MigrationOptions,
    { onStart, onOutput }: RunObserver = {},
  ): Promise<EngineOutcome> {
    const engine = this.spawn(mode, options);
    onStart?.(() => void engine.kill());
    const [output, errorOutput] = [engine.stdout!, engine.stderr!].map(stream => {
      const chunks: Buffer[] = [];
      stream.on('data', (bytes: Buffer) => {
        chunks.push(bytes);
        onOutput?.(bytes.toString());
      });
      return chunks;
    });
    // It may end without having read what we wrote.
    engine.stdin!.on('error', () => {});
    const [code, signal] = await once(engine, 'close');
    return {
      code,
      signal,
      output: Buffer.concat(output!).toString(),
      errorOutput: Buffer.concat(errorOutput!).toString(),
    };
  }

  takeLine(line: EngineLineName): string | undefined {
    return this.saidLines.take(line);
  }

  async endAll(): Promise<void> {
    this.isClosed = true;
    await this.end([...this.running.keys()]);
  }

  /** The program ends. A cache that is being emptied is emptied all the same. */
  async close(): Promise<void> {
    this.isClosed = true;
    const ending = [...this.running].filter(([, mode]) => mode !== 'reset');
    const ended = this.end(ending.map(([engine]) => engine));
    await Promise.race([ended, setTimeout(FAREWELL_MS, undefined, { ref: false })]);
  }

  private async end(engines: readonly ChildProcess[]) {
    const exits = engines.map(engine => once(engine, 'exit'));
    for (const engine of engines) engine.kill();
    await Promise.all(exits);
  }

  private spawn(mode: EngineMode, options: EngineOptions | MigrationOptions): ChildProcess {
    if (this.isClosed) throw new Error('No engine is started any more: the program is ending');
    const { configDirPath, resourcePath } = this.surroundings;
    const account = 'account' in options ? options.account : undefined;
    const { QUENBY_DEBUGGING_PORT: _port, ...environment } = process.env;
    const engine = spawn(
      join(resourcePath, 'drovan'),
      [
        ...['--mode', mode],
        ...(options.isVerbose ? ['--verbose'] : []),
        ...(account ? ['--info', account.emailAddress] : []),
      ],
      {
        // Ctrl+C reaches all programs of a terminal's group at once, and would cut off what is being sent.
        detached: true,
        env: {
          ...environment,
          QUENBY_NODE: process.execPath,
          CONFIG_DIR_PATH: configDirPath,
          IDENTITY_SERVER: options.identityServer,
        },
      },
    );
    if (engine.pid !== undefined) {
      this.running.set(engine, mode);
      engine.once('exit', () => this.running.delete(engine));
    }
    if ('account' in options) {
      // Written only once it has said something: before that, nobody may be reading.
      engine.stdout.once('data', () => {
        const { account, identity } = options;
        engine.stdin.write(`${JSON.stringify(account)}\n${JSON.stringify(identity)}\n`);
      });
    }
    return engine;
  }
}

export interface RunObserver {
  /** Gets the function that stops the engine. */
  onStart?(kill: () => void): void;
  /** Each piece of standard or error output, as it arrives. */
  onOutput?(text: string): void;
}
