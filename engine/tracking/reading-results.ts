import { setTimeout as pause } from 'node:timers/promises';
import type { Engine } from '../engine';
import { SHARED_PACKAGES } from '../metadata/stored-metadata';
import { takeDecision } from '../metadata/take-decision';
import type { MetadataJSON } from '../model-json';
import type { StateFile } from '../state-file';
import type { HostedService } from './hosted-service';
import { MARKING_PACKAGES } from './known-marks';

/** How far the results of the hosted service have been read. */
export const trackingTables = [
  `CREATE TABLE IF NOT EXISTS ReadResults (
    one INTEGER PRIMARY KEY CHECK (one = 1),
    cursor TEXT NOT NULL
  )`,
];

/** Seconds after the first failure, the second, and so on. */
const WAITS = [1, 2, 4, 8, 15, 30, 60, 120, 300];
/** A message keeps at most a thousand events for each of its links. */
const LONGEST_LINE = 50_000_000;

interface Result {
  readonly cursor?: unknown;
  readonly attributes?: {
    readonly aid: string;
    readonly object_id: string;
    readonly object_type: string;
    readonly plugin_id: string;
    readonly v: number;
    readonly value: MetadataJSON['value'];
  };
}

/** The service gives a sign of life every 15 seconds. */
const LONGEST_SILENCE = 45_000;

/**
 * Brings home who has opened the account's messages and followed their links, and what the person has decided
 * on other devices.
 */
export class ReadingResults {
  private readonly ending = new AbortController();
  /** Ends what goes on now, for another try. */
  private again = new AbortController();
  /** By the wall clock: others stand still while the computer sleeps. */
  private heardAt = 0;

  constructor(
    private readonly engine: Pick<Engine, 'account' | 'log' | 'metadata' | 'state' | 'store'>,
    private readonly service: HostedService | null,
  ) {}

  start(): void {
    if (this.service?.hasToken) void this.read(this.service);
  }

  end(): void {
    this.ending.abort();
    this.again.abort();
  }

  /** The computer has slept, or is online again: nobody would notice that the line is dead. */
  wake(): void {
    if (Date.now() - this.heardAt > LONGEST_SILENCE) this.again.abort();
  }

  private async read(service: HostedService): Promise<void> {
    const { signal } = this.ending;
    for (let failures = 0; !signal.aborted;) {
      if (this.again.signal.aborted) {
        this.again = new AbortController();
        failures = 0;
      }
      try {
        await this.readStream(service);
        failures = 0;
      } catch (error) {
        if (signal.aborted) return;
        if (this.again.signal.aborted) continue;
        // Once is enough: a computer can be offline for days.
        if (failures === 0) this.engine.log.write('The results of tracking cannot be read', error);
        failures += 1;
      }
      const wait = WAITS[Math.min(failures, WAITS.length) - 1] ?? WAITS[0]!;
      await pause(wait * 1000, undefined, { signal: this.again.signal }).catch(() => {});
    }
  }

  private async readStream(service: HostedService): Promise<void> {
    const { account, state } = this.engine;
    const cursor = encodeURIComponent(readUpTo(state));
    const address = encodeURIComponent(account.emailAddress);
    const path = `/deltas/${account.id}/streaming?cursor=${cursor}&p=desktop&address=${address}`;
    const { again } = this;
    const silence = setTimeout(() => again.abort(), LONGEST_SILENCE);
    try {
      const { body } = await service.ask(path, again.signal);
      if (!body) return;
      let rest = '';
      for await (const piece of body.pipeThrough(new TextDecoderStream())) {
        silence.refresh();
        this.heardAt = Date.now();
        const lines = (rest + piece).split('\n');
        rest = lines.pop()!;
        if (rest.length > LONGEST_LINE) throw new Error('A result of tracking is endless');
        for (const line of lines) if (line.trim()) this.take(JSON.parse(line) as Result);
      }
    } finally {
      clearTimeout(silence);
    }
  }

  private take({ cursor, attributes }: Result): void {
    const { account, metadata, state, store } = this.engine;
    if (attributes?.aid === account.id && SHARED_PACKAGES.includes(attributes.plugin_id)) {
      const { object_id: owner, plugin_id: pluginId, v: decidedAt, value } = attributes;
      store.change('now', change => takeDecision(change, { owner, pluginId, value, decidedAt }));
    }
    if (attributes?.aid === account.id && MARKING_PACKAGES.includes(attributes.plugin_id)) {
      const { object_id: id, plugin_id: pluginId, v, value } = attributes;
      store.change('now', change => {
        metadata.save({ class: 'Message', owner: id }, { pluginId, v, value });
        const message = change.message(id);
        // It may not have been read from the mail server yet; then it finds the value waiting.
        if (message) change.saveMessage({ ...message, metadata: metadata.ofMessage(id) });
      });
    }
    // Numbers are of another kind.
    if (typeof cursor !== 'string') return;
    state.run('INSERT OR REPLACE INTO ReadResults (one, cursor) VALUES (1, ?)', cursor);
  }
}

function readUpTo(state: StateFile): string {
  return state.get<{ cursor: string }>('SELECT cursor FROM ReadResults')?.cursor ?? '0';
}
