import { responseOf } from './drovan/run-outcome';
import { rootURLForServer } from './config/service-root';
import type { Account } from './flux/models/account';
import type { ClientMessage } from './flux/models/engine-protocol';
import type { Identity } from './flux/stores/identity-store';
import {
  askHost,
  type EngineAccount,
  type EngineEnd,
  type EngineLineName,
  type EngineOptions,
} from './platform/host-requests';
import { startSyncEngine, type SyncEngine } from './platform/sync-engine';
import { Emitter } from './utils/emitter';
import { withoutSecrets } from './utils/secret-stripping';

export { LocalizedErrorStrings } from './drovan/error-strings';
export { DrovanError } from './drovan/run-outcome';

type DrovanEvents = {
  /** Complete lines of its output, in order, and what names the first. */
  deltas: [lines: readonly string[], first: EngineLineName];
  /** Exactly once. */
  close: [end: EngineEnd];
};

/** An account with its passwords, as a model or in its JSON form. */
type AccountToServe = Account | (EngineAccount & { readonly id?: string });

export interface DrovanResult {
  /** The object that the engine has ended with. */
  readonly response: Readonly<Record<string, unknown>>;
  /** All that it has printed. */
  readonly buffer: string;
}

/**
 * One run of Drovan, the sync engine, as a window sees it. The main process starts it, and ends it
 * with the window's page.
 */
export class DrovanProcess extends Emitter<DrovanEvents> {
  account: AccountToServe | null = null;
  identity: Identity | null = null;
  readonly verbose: boolean;
  /** Whether it ends because the client wants it to. */
  wasKilled = false;
  /** Whether it takes messages now. */
  isListening = false;
  private engine: SyncEngine | null = null;
  private unsent: ClientMessage[] = [];

  constructor({ verbose = false }: { readonly verbose?: boolean } = {}) {
    super();
    this.verbose = verbose;
  }

  /** Whether it was told to synchronise. */
  get hasStarted(): boolean {
    return this.engine !== null;
  }

  /** Keeps the account up to date until it is killed. */
  sync(): void {
    this.engine = startSyncEngine(this.options(), {
      onLines: (lines, first) => {
        this.startSending();
        this.emit('deltas', lines, first);
      },
      onEnd: end => this.emit('close', end),
    });
  }

  /** Tries the account's servers and passwords. */
  test(): Promise<DrovanResult> {
    return this.run('test');
  }

  /** Forgets the local copy of the account's mail. */
  resetCache(): Promise<DrovanResult> {
    return this.run('reset');
  }

  /** Kept while the engine does not listen yet, or no longer: see `takeUnsentMessages`. */
  sendMessage(message: ClientMessage): void {
    if (this.isListening) this.deliver(message);
    else this.unsent.push(message);
  }

  /** What this run has not got, for the next one. */
  takeUnsentMessages(): readonly ClientMessage[] {
    return this.unsent.splice(0);
  }

  kill(): void {
    // Asked once it finishes what it has begun, such as sending a message. Asked twice it drops it.
    if (this.wasKilled) return;
    console.log('Terminating drovan...');
    this.wasKilled = true;
    this.isListening = false;
    this.engine?.kill();
  }

  /** For developers on macOS. */
  attachToXcode(): void {
    this.engine?.attachToXcode();
  }

  private startSending(): void {
    if (this.isListening || this.wasKilled) return;
    this.isListening = true;
    for (const message of this.takeUnsentMessages()) this.deliver(message);
  }

  private deliver(message: ClientMessage): void {
    const text = withoutSecrets(JSON.stringify(message), this);
    console.log(`Sending to drovan (${this.account?.id ?? '?'}): ${text}`);
    this.engine!.send(message);
  }

  private async run(mode: 'test' | 'reset'): Promise<DrovanResult> {
    const outcome = await askHost('engine:run', mode, this.options());
    const response = responseOf(mode, outcome, this);
    return { response, buffer: outcome.output + outcome.errorOutput };
  }

  private options(): EngineOptions {
    return {
      account: this.account as EngineAccount,
      identity: this.identity,
      identityServer: rootURLForServer('identity'),
      isVerbose: this.verbose,
    };
  }
}
