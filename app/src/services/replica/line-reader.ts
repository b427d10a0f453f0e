/** After so long without a word the connection is dead, though nobody has said so. */
const IDLE_TIMEOUT_MS = 45_000;
/** The service gives a sign of life every 15 seconds. */
const LATEST_SIGN_MS = 20_000;

/** Ends a request that has fallen silent. Time in which nobody listens does not count. */
export class SilenceWatch {
  private readonly controller = new AbortController();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private listensFrom = Infinity;
  readonly signal = this.controller.signal;

  /** Whether a sign of life is overdue. Timers don't tell: they stand still while a telephone sleeps. */
  get isOverdue(): boolean {
    return Date.now() - this.listensFrom > LATEST_SIGN_MS;
  }

  listen(): void {
    this.rest();
    this.listensFrom = Date.now();
    this.timer = setTimeout(() => this.abort('the mail service is silent'), IDLE_TIMEOUT_MS);
  }

  rest(): void {
    this.listensFrom = Infinity;
    clearTimeout(this.timer);
  }

  abort(reason: string): void {
    this.rest();
    this.controller.abort(new Error(reason));
  }
}

/** The lines of an answer, those that come together in one piece: none for a mere sign of life. */
export async function* linesOf(
  response: Response,
  silence: SilenceWatch,
): AsyncGenerator<readonly string[]> {
  const reader = response.body!.getReader();
  const decoder = new TextDecoder();
  /** The line that has not come to its end. Lines can be long: each is put together once. */
  let parts: string[] = [];
  try {
    for (;;) {
      silence.listen();
      const { value, done } = await reader.read();
      silence.rest();
      if (done) break;
      const [first = '', ...others] = decoder.decode(value, { stream: true }).split('\n');
      parts.push(first);
      const last = others.pop();
      const lines = last === undefined ? [] : [parts.join(''), ...others];
      if (last !== undefined) parts = [last];
      yield lines.filter(isFilled);
    }
    yield [parts.join('') + decoder.decode()].filter(isFilled);
  } finally {
    silence.rest();
    reader.cancel().catch(() => {});
  }
}

const isFilled = (line: string) => line.trim() !== '';

/** undefined for a line that is no JSON object. */
export function parseLine(line: string): Readonly<Record<string, unknown>> | undefined {
  try {
    return JSON.parse(line) ?? undefined;
  } catch {
    return undefined;
  }
}
