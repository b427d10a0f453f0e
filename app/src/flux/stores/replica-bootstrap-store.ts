import { QuenbyStore } from '../../global/quenby-store';
import { localized } from '../../intl';

/** How far an account's mail has come into the browser. */
export type BootstrapPhase =
  /** A snapshot of it is being read. */
  | 'bootstrapping'
  /** That has not worked, and will be tried again. */
  | 'stalled'
  /** Only what has changed since the snapshot is missing. */
  | 'catching-up'
  | 'ready';

interface Progress {
  readonly phase: BootstrapPhase;
  readonly models: number;
}

/** Tells the person of the browser build which mail is not there yet. */
class ReplicaBootstrap extends QuenbyStore {
  private readonly accounts = new Map<string, Progress>();

  setPhase(
    accountId: string,
    phase: BootstrapPhase,
    models = this.accounts.get(accountId)?.models ?? 0,
  ): void {
    const known = this.accounts.get(accountId);
    if (known?.phase === phase && known.models === models) return;
    this.accounts.set(accountId, { phase, models });
    this.trigger();
  }

  clear(accountId: string): void {
    if (this.accounts.delete(accountId)) this.trigger();
  }

  getActive(): Readonly<Record<string, Progress>> {
    return Object.fromEntries([...this.accounts].filter(([, { phase }]) => phase !== 'ready'));
  }

  /** Null when all mail is there. */
  getSummaryPhrase(): string | null {
    const phases = Object.values(this.getActive()).map(({ phase }) => phase);
    if (phases.length === 0) return null;
    if (phases.includes('stalled')) return localized('Mailbox out of sync — retrying');
    if (phases.includes('bootstrapping')) return localized('Loading your mailbox');
    return localized('Catching up');
  }
}

export const ReplicaBootstrapStore = new ReplicaBootstrap();
