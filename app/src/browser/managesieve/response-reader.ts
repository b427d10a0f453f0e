import type { Socket } from 'node:net';

/** One line of an answer. A literal in it stands there as a JSON string. */
export interface ResponseLine {
  readonly text: string;
  /** The last literal of the line, as the server sent it. */
  readonly literal?: string;
}

const LITERAL_AHEAD = /\{(\d+)\+?\}$/;
/** Far more than any script has. The main process must not drown in what a server sends. */
const MOST_BYTES = 16_000_000;
/** For a whole answer: one that drips never leaves the connection silent. */
const LONGEST_ANSWER_MS = 60_000;

/** Cuts what a server sends into its answers. */
export class ResponseReader {
  private received = Buffer.alloc(0);
  private end: Error | null = null;
  /** Of the answer that is being read. */
  private bytesLeft = MOST_BYTES;
  private wake = () => {};

  constructor(private readonly socket: Socket) {
    socket.on('data', this.take);
    socket.on('error', this.finish);
    socket.on('close', this.close);
  }

  /** The lines of the next answer; fails when the server has refused. */
  async response(): Promise<ResponseLine[]> {
    const lines: ResponseLine[] = [];
    this.bytesLeft = MOST_BYTES;
    const tooLate = () => this.finish(new Error('The server takes too long to answer'));
    const timer = setTimeout(tooLate, LONGEST_ANSWER_MS);
    try {
      for (;;) {
        const line = await this.line();
        lines.push(line);
        if (/^OK\b/.test(line.text)) return lines;
        if (/^(NO|BYE)\b/.test(line.text)) throw new Error(`Server refused: ${line.text}`);
      }
    } finally {
      clearTimeout(timer);
    }
  }

  /** Leaves the connection to somebody else. Whether everything has been read that came so far. */
  release(): boolean {
    this.socket.off('data', this.take);
    this.socket.off('close', this.close);
    return this.received.length === 0;
  }

  private async line(): Promise<ResponseLine> {
    let text = await this.restOfLine();
    let literal: string | undefined;
    for (let ahead = LITERAL_AHEAD.exec(text); ahead; ahead = LITERAL_AHEAD.exec(text)) {
      literal = (await this.bytes(Number(ahead[1]))).toString();
      text = text.slice(0, ahead.index) + JSON.stringify(literal) + (await this.restOfLine());
    }
    return { text, literal };
  }

  private async restOfLine(): Promise<string> {
    let length = this.received.indexOf('\r\n');
    while (length === -1) {
      await this.more();
      length = this.received.indexOf('\r\n');
    }
    return (await this.bytes(length + 2)).toString('utf8', 0, length);
  }

  private async bytes(count: number): Promise<Buffer> {
    this.bytesLeft -= count;
    if (this.bytesLeft < 0) throw new Error('The server sends too much');
    while (this.received.length < count) await this.more();
    const bytes = this.received.subarray(0, count);
    this.received = this.received.subarray(count);
    return bytes;
  }

  private async more(): Promise<void> {
    if (this.end) throw this.end;
    if (this.received.length > MOST_BYTES) throw new Error('The server sends too much');
    await new Promise<void>(resolve => (this.wake = resolve));
  }

  private readonly take = (bytes: Buffer) => {
    this.received = Buffer.concat([this.received, bytes]);
    this.wake();
  };

  private readonly finish = (error: Error) => {
    this.end ??= error;
    this.wake();
  };

  private readonly close = () => this.finish(new Error('Connection closed by the server'));
}
