/**
 * Reads an account's changes as lines of JSON from a long response and hands them one by one to
 * `onDelta`. `start` asks for the newest cursor, then opens one stream after another until `stop`:
 * at once when a stream ends normally, after a growing pause when it fails. The cursor moves only
 * once `onDelta` has resolved, so the next request starts before any record that failed or was cut
 * off. `stop` aborts the request and ends the pause, so that `start` can resolve.
 */
const BACKOFF_SECONDS = [1, 1, 2, 4, 8, 15, 30, 60, 120, 300];
const SHOWN_OF_DROPPED_LINE = 80;

export type ConsumerStatus = 'connecting' | 'streaming' | 'reconnecting' | 'stopped';

export interface DeltaConsumerOptions {
  /** The hosted service's address, without a slash at its end. */
  readonly apiBase: string;
  readonly accountId: string;
  readonly token: string;
  /** Awaited for each record before the next is looked at. One that fails comes again. */
  readonly onDelta: (record: any) => Promise<void>;
  readonly onStatus?: (status: ConsumerStatus) => void;
  readonly fetchImpl?: typeof fetch;
}

/** Follows what packages keep on an account's mail, as the hosted service tells it from now on. */
export class BrowserDeltaConsumer {
  private cursor = '0';
  private step = 0;
  private isStopped = false;
  private request: AbortController | undefined;
  private wake = () => {};

  constructor(private readonly options: DeltaConsumerOptions) {}

  getCursor(): string {
    return this.cursor;
  }

  /**
   * Takes effect with the next stream that is opened. Set before `start`, it is replaced if the
   * head answers with a cursor.
   */
  setCursor(cursor: string): void {
    this.cursor = cursor;
  }

  /** Resolves after `stop`. */
  async start(): Promise<void> {
    this.isStopped = false;
    this.tell('connecting');
    await this.findHead();
    while (!this.isStopped) {
      try {
        await this.streamOnce();
        // Only a stream that ends normally brings the short pauses back; one that breaks after
        // many records still counts as a failure.
        this.step = 0;
      } catch {
        // The abort by `stop` also lands here, and must neither be told as reconnecting nor begin
        // a pause.
        if (this.isStopped) break;
        // Read before the step goes up: the first three failures in a row wait 1, 1 and 2 seconds,
        // and from the tenth on it stays at 300.
        const seconds = BACKOFF_SECONDS[this.step]!;
        this.tell('reconnecting');
        this.step = Math.min(this.step + 1, BACKOFF_SECONDS.length - 1);
        await this.pause(seconds * 1000);
      }
    }
    this.tell('stopped');
  }

  stop(): void {
    this.isStopped = true;
    this.request?.abort();
    this.wake();
    this.tell('stopped');
  }

  /** Without an answer the stream begins where it was left. */
  private async findHead(): Promise<void> {
    try {
      const response = await this.ask('head');
      const { cursor } = response.ok ? await response.json() : {};
      if (typeof cursor === 'string') this.cursor = cursor;
    } catch {
      // Its failures are told by the stream.
    }
  }

  private async streamOnce(): Promise<void> {
    this.request = new AbortController();
    const query = new URLSearchParams({ cursor: this.cursor, p: 'browser' });
    const response = await this.ask(`streaming?${query}`, this.request.signal);
    if (!response.ok || !response.body) throw new Error(`stream failed: ${response.status}`);
    this.tell('streaming');
    const reader = response.body.getReader();
    const decoder = new TextDecoder();
    let rest = '';
    for (;;) {
      const { value, done } = await reader.read();
      // A record that was cut off comes again.
      if (done) return;
      // With `stream` the decoder holds back the bytes of a character split between two chunks.
      // What was left of a line goes in front: after `{"n":` a chunk `1}` and a line break make
      // one whole line.
      const lines = (rest + decoder.decode(value, { stream: true })).split('\n');
      // The last piece has no line break yet. It is the empty string when the chunk ended with
      // one.
      rest = lines.pop()!;
      for (const line of lines) await this.deliver(line);
    }
  }

  private async deliver(line: string): Promise<void> {
    if (line.trim() === '') return;
    let record: { readonly cursor?: unknown } | null;
    try {
      record = JSON.parse(line);
    } catch {
      const shown = line.slice(0, SHOWN_OF_DROPPED_LINE);
      return console.warn('delta consumer: non-JSON line dropped:', shown);
    }
    await this.options.onDelta(record);
    // A line `null` is valid JSON, hence the `?.`. A record without a text cursor is delivered,
    // but leaves the place to go on from unchanged.
    if (typeof record?.cursor === 'string') this.cursor = record.cursor;
  }

  private ask(path: string, signal?: AbortSignal): Promise<Response> {
    const { apiBase, accountId, token, fetchImpl = fetch } = this.options;
    const headers = { Authorization: `Basic ${btoa(`${token}:`)}` };
    const address = `${apiBase}/deltas/${encodeURIComponent(accountId)}/${path}`;
    return fetchImpl(address, { headers, ...(signal && { signal }) });
  }

  private tell(status: ConsumerStatus): void {
    this.options.onStatus?.(status);
  }

  private pause(milliseconds: number): Promise<void> {
    return new Promise(resolve => {
      const timer = setTimeout(resolve, milliseconds);
      // Resolves the pause early, so that `stop` need not wait up to five minutes for `start` to
      // end.
      this.wake = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }
}
