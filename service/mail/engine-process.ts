import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { LineSplitter } from '../../engine/line-protocol';

/** Built beside this program. */
const PROGRAM = fileURLToPath(new URL('../drovan', import.meta.url));

export type EngineMode = 'sync' | 'test' | 'migrate';

export interface EngineEnd {
  /** False: it broke down, or was killed. What it had not printed by then is lost. */
  readonly isClean: boolean;
  /** Its own word for what went wrong. */
  readonly error?: string;
  /** The server that is to blame. */
  readonly errorService?: string;
}

interface EngineOptions {
  readonly mode: EngineMode;
  readonly configDir: string;
  /** As the engine gets it: with its passwords. */
  readonly account?: object;
  readonly onLine?: (line: string) => void;
}

/** One run of the sync engine. It ends by itself when this process does. */
export class EngineProcess {
  readonly ended: Promise<EngineEnd>;
  private readonly child;
  private hasFailed = false;
  /** What is to be sent once the engine has its account. */
  private waiting: object[] | null = [];

  constructor({ mode, configDir, account, onLine = () => undefined }: EngineOptions) {
    this.child = spawn(PROGRAM, ['--mode', mode], {
      stdio: ['pipe', 'pipe', 'ignore'],
      // Ctrl+C reaches all programs of a terminal's group at once. This one has to finish first.
      detached: true,
      // Nothing else that this process knows is any of its business.
      env: {
        QUENBY_NODE: process.execPath,
        CONFIG_DIR_PATH: configDir,
        // Where a firm has certificates of its own, both have to trust the same mail servers.
        NODE_EXTRA_CA_CERTS: process.env['NODE_EXTRA_CA_CERTS'],
      },
    });
    const { stdin, stdout } = this.child;
    // It may end before it has read everything; its end tells more than this error.
    stdin.on('error', () => undefined);
    let last = '';
    const lines = new LineSplitter(line => {
      if (!line.startsWith('{') || this.hasFailed) return;
      try {
        onLine(line);
      } catch (error) {
        // It would go on printing, and nobody would notice that this line is missing.
        console.error('A line of an engine could not be kept:', error);
        this.hasFailed = true;
        this.child.kill('SIGKILL');
      }
    });
    stdout.once('data', () => {
      if (account) this.write(account, null);
      this.write(...this.waiting!);
      this.waiting = null;
    });
    stdout.on('data', (bytes: Buffer) => {
      lines.take(bytes);
      last = (last + bytes.toString('utf8')).slice(-100_000);
    });
    this.ended = new Promise(resolve => {
      this.child.on('error', error => resolve({ isClean: false, error: error.message }));
      this.child.on('close', (code, signal) => {
        const object = last.slice(last.lastIndexOf('\n') + 1);
        resolve(endOf(signal ? toldOf(signal) : `The engine ended with ${code}`, code, object));
      });
    });
  }

  send(message: object): void {
    if (this.waiting) this.waiting.push(message);
    else this.write(message);
  }

  /** Lets it finish what must not be cut off, and print what it has stored. */
  end(): Promise<EngineEnd> {
    this.child.stdin.end();
    return this.ended;
  }

  private write(...messages: readonly (object | null)[]): void {
    if (!this.child.stdin.writable) return;
    for (const message of messages) this.child.stdin.write(`${JSON.stringify(message)}\n`);
  }
}

/** Nobody else ends an engine so hard. */
const toldOf = (signal: string) =>
  `The engine was ended by ${signal}${signal === 'SIGKILL' ? '; memory may have run short' : ''}`;

/** The engine's last object has no newline, and so is no line. */
function endOf(told: string, code: number | null, last: string): EngineEnd {
  let said: Partial<Record<string, unknown>> | null = null;
  try {
    said = JSON.parse(last) as typeof said;
  } catch {
    // It did not come to its end.
  }
  if (code === 0 && said) return { isClean: true };
  const { error, error_service: errorService }: Partial<Record<string, unknown>> = said ?? {};
  return {
    isClean: said !== null,
    error: typeof error === 'string' ? error : told,
    ...(typeof errorService === 'string' && { errorService }),
  };
}
