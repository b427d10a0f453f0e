import { setTimeout as pause } from 'node:timers/promises';
import type { Engine } from '../engine';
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

/** Brings home who has opened the account's messages and followed their links. */
export class ReadingResults {
  private readonly ending = new AbortController();

  constructor(
    private readonly engine: Pick<Engine, 'account' | 'log' | 'metadata' | 'state' | 'store'>,
    private readonly service: HostedService | null,
  ) {}

  start(): void {
    if (this.service?.hasToken) void this.read(this.service);
  }

  end(): void {
    this.ending.abort();
  }

  private async read(service: HostedService): Promise<void> {
    const { signal } = this.ending;
    for (let failures = 0; !signal.aborted;) {
      try {
        await this.readStream(service);
        failures = 0;
      } catch (error) {
        if (signal.aborted) return;
        // Once is enough: a computer can be offline for days.
        if (failures === 0) this.engine.log.write('The results of tracking cannot be read', error);
        failures += 1;
      }
      const wait = WAITS[Math.min(failures, WAITS.length) - 1] ?? WAITS[0]!;
      await pause(wait * 1000, undefined, { signal }).catch(() => {});
    }
  }

  private async readStream(service: HostedService): Promise<void> {
    const { account, state } = this.engine;
    const cursor = encodeURIComponent(readUpTo(state));
    const path = `/deltas/${account.id}/streaming?cursor=${cursor}&p=desktop`;
    const { body } = await service.ask(path, this.ending.signal);
    if (!body) return;
    let rest = '';
    for await (const piece of body.pipeThrough(new TextDecoderStream())) {
      const lines = (rest + piece).split('\n');
      rest = lines.pop()!;
      if (rest.length > LONGEST_LINE) throw new Error('A result of tracking is endless');
      for (const line of lines) if (line.trim()) this.take(JSON.parse(line) as Result);
    }
  }

  private take({ cursor, attributes }: Result): void {
    const { account, metadata, state, store } = this.engine;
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
