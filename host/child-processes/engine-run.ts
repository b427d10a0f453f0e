import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { EngineEnd, EngineOptions } from '../../app/src/platform/host-requests';
import { withoutSecrets } from '../../app/src/utils/secret-stripping';
import { attachToXcode } from './attach-to-xcode';
import { OutputLines } from './output-lines';

type EngineRunEvents = {
  /** Complete lines, in order. */
  deltas: [lines: readonly string[]];
  /** Exactly once. Lines that were under way may still follow. */
  close: [end: EngineEnd];
};

export const NOT_STARTED = -1;
export const NOT_LISTENING = -2;
const MAX_ERROR_OUTPUT = 100 * 1024;
/** Time for the last output of a process that has ended but whose output somebody holds open. */
const OUTPUT_LIMIT_MS = 2000;
/** An engine that is ending stops listening first, and then says itself how it ends. */
const ENDING_MS = 1000;

/** An engine that synchronises an account until it is stopped. */
export class EngineRun extends EventEmitter<EngineRunEvents> {
  private readonly lines = new OutputLines();
  private errorOutput = '';
  private hasEnded = false;

  constructor(
    private readonly engine: ChildProcess,
    private readonly options: EngineOptions,
    private readonly log: (message: string, error?: unknown) => void,
  ) {
    super();
    engine.stdout!.on('data', (bytes: Buffer) => this.read(bytes));
    engine.stderr!.setEncoding('utf8').on('data', (text: string) => {
      this.errorOutput = (this.errorOutput + text).slice(-MAX_ERROR_OUTPUT);
    });
    engine.stdin!.on('error', error => {
      const giveUp = () => {
        if (this.hasEnded || engine.exitCode !== null || engine.signalCode !== null) return;
        engine.kill();
        this.end({ code: NOT_LISTENING, signal: null, error });
      };
      setTimeout(giveUp, ENDING_MS).unref();
    });
    engine.on('error', error => {
      this.log('Sync worker exited with', error);
      this.end({ code: NOT_STARTED, signal: null, error });
    });
    const exited = (code: number | null, signal: string | null) => {
      if (!this.hasEnded) this.end({ code, signal, error: this.finalError() });
    };
    engine.on('close', exited);
    engine.on('exit', (...how) => setTimeout(exited, OUTPUT_LIMIT_MS, ...how).unref());
  }

  send(message: object) {
    if (this.hasEnded) return;
    this.engine.stdin!.write(`${JSON.stringify(message)}\n`);
  }

  kill() {
    this.engine.kill();
  }

  attachToXcode() {
    if (this.hasEnded) return;
    attachToXcode(this.engine.pid!).catch(error => this.log('Xcode does not attach', error));
  }

  private read(bytes: Buffer) {
    try {
      const lines = this.lines.take(bytes);
      if (lines.length > 0) this.emit('deltas', lines);
    } catch (error) {
      this.log(`An engine's line of ${this.lines.drop()} bytes is too long`, error);
    }
  }

  private end({ code, signal, error }: EngineEnd) {
    if (this.hasEnded) return;
    this.hasEnded = true;
    this.emit('close', { code, signal, error: error && { message: this.strip(error.message) } });
  }

  /** The engine may say last what went wrong. Any other last object is a line like the others. */
  private finalError(): EngineEnd['error'] {
    const rest = this.lines.rest;
    const said = rest ? this.understand(rest) : null;
    return this.errorOutput ? { message: this.errorOutput } : said;
  }

  private understand(rest: string): EngineEnd['error'] {
    if (rest.startsWith('dbg::')) {
      this.log(`Skipping debug output from drovan: ${this.strip(rest)}`);
      return null;
    }
    let last: { error?: unknown } | null;
    try {
      last = JSON.parse(rest);
    } catch {
      this.log(`Failed to parse drovan output as JSON: ${this.strip(rest)}`);
      return null;
    }
    if (last?.error) return { message: String(last.error) };
    this.emit('deltas', [rest]);
    return null;
  }

  private strip(text: string): string {
    return withoutSecrets(text, this.options);
  }
}
