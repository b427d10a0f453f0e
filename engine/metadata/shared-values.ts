import type { Engine } from '../engine';
import { oneAtATime } from '../one-at-a-time';
import type { HostedService } from '../tracking/hosted-service';
import type { SharedValue } from './stored-metadata';

const BEFORE_NEXT_TRY = 30_000;
const LONGEST_PAUSE = 600_000;
const LONGEST_ANSWER_TIME = 15_000;

/**
 * Tells the hosted service until when conversations sleep and of what the person is to be reminded: their
 * other devices are to bring the mail back too.
 */
export class SharedValues {
  private readonly ending = new AbortController();
  private timer: NodeJS.Timeout | undefined;
  /** Tries in a row that were in vain. */
  private failures = 0;

  constructor(
    private readonly engine: Pick<Engine, 'account' | 'log' | 'metadata' | 'store'>,
    private readonly service: HostedService | null,
  ) {}

  start(): void {
    if (!this.service?.hasToken) return;
    // Not at once: the change that the value belongs to is not committed yet.
    this.engine.metadata.onDecision = () => this.tellIn(0);
    this.tellIn(0);
  }

  /** The computer is online again. */
  wake(): void {
    if (this.failures > 0) this.tellIn(0);
  }

  end(): void {
    clearTimeout(this.timer);
    this.ending.abort();
    this.engine.metadata.onDecision = () => undefined;
  }

  private tellIn(wait: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.tellAll(), wait);
  }

  private readonly tellAll = oneAtATime(async () => {
    const { metadata, log } = this.engine;
    let hasFailed = false;
    for (const value of metadata.untold()) {
      try {
        await this.tell(value);
        if (this.ending.signal.aborted) return;
        metadata.noteTold(value);
      } catch (error) {
        if (this.ending.signal.aborted) return;
        // Once is enough: a computer can be offline for days.
        if (!hasFailed && this.failures === 0) {
          log.write('Other devices cannot hear of snoozed mail', error);
        }
        hasFailed = true;
      }
    }
    if (hasFailed) this.tellIn(Math.min(BEFORE_NEXT_TRY * 2 ** this.failures, LONGEST_PAUSE));
    this.failures = hasFailed ? this.failures + 1 : 0;
  });

  private async tell({ owner, pluginId, value, decidedAt }: SharedValue): Promise<void> {
    const { id, emailAddress } = this.engine.account;
    const path = `/metadata/${id}/${encodeURIComponent(owner)}/${pluginId}`;
    const signal = AbortSignal.any([this.ending.signal, AbortSignal.timeout(LONGEST_ANSWER_TIME)]);
    const body = { objectType: 'thread', version: decidedAt, value, emailAddress };
    const response = await this.service!.ask(path, signal, body);
    await response.body?.cancel();
  }
}
