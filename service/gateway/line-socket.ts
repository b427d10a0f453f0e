import { once } from 'node:events';
import type { Socket } from 'node:net';
import { connect as connectTls } from 'node:tls';

/** Nobody sends more before they have signed in. */
const LONGEST_INPUT = 65_536;

/** The other side is gone, or says what nobody says there. */
export class BrokenTalk extends Error {}

/**
 * The beginning of a mail connection, read line by line. Afterwards the socket is handed on with all that
 * has arrived and not been read.
 */
export class LineSocket {
  private received = Buffer.alloc(0);

  constructor(private socket: Socket) {
    socket.on('error', () => undefined);
    socket.setTimeout(60_000, () => socket.destroy());
  }

  /** Without its end. */
  async line(): Promise<string> {
    for (;;) {
      const end = this.received.indexOf('\r\n');
      if (end >= 0) {
        const line = this.received.subarray(0, end).toString('utf8');
        this.received = this.received.subarray(end + 2);
        return line;
      }
      await this.more();
    }
  }

  async bytes(length: number): Promise<string> {
    if (length > LONGEST_INPUT) throw new BrokenTalk('That is too long');
    while (this.received.length < length) await this.more();
    const bytes = this.received.subarray(0, length).toString('utf8');
    this.received = this.received.subarray(length);
    return bytes;
  }

  write(text: string): void {
    this.socket.write(text);
  }

  /** What has arrived before could have been put there by somebody between. */
  async secure(options: { host: string; rejectUnauthorized: boolean }): Promise<void> {
    this.received = Buffer.alloc(0);
    const secured = connectTls({ ...options, socket: this.socket, servername: options.host });
    secured.on('error', () => undefined);
    await once(secured, 'secureConnect');
    this.socket = secured;
  }

  /** Passes everything on from now on, in both directions, until one side ends. */
  join(other: LineSocket): void {
    for (const [from, to] of [
      [this, other],
      [other, this],
    ] as const) {
      from.socket.setTimeout(0);
      to.socket.write(from.received);
      from.received = Buffer.alloc(0);
      from.socket.pipe(to.socket);
      from.socket.on('close', () => to.socket.end());
    }
  }

  onClose(act: () => void): void {
    this.socket.on('close', act);
  }

  end(text = ''): void {
    this.socket.end(text);
  }

  destroy(): void {
    this.socket.destroy();
  }

  private async more(): Promise<void> {
    if (this.received.length > LONGEST_INPUT) throw new BrokenTalk('That line is too long');
    for (;;) {
      const bytes = this.socket.read() as Buffer | null;
      if (bytes) {
        this.received = Buffer.concat([this.received, bytes]);
        return;
      }
      if (this.socket.destroyed || this.socket.readableEnded) {
        throw new BrokenTalk('The connection has ended');
      }
      await new Promise<void>(resolve => {
        const go = () => {
          for (const event of ['readable', 'end', 'close']) this.socket.off(event, go);
          resolve();
        };
        for (const event of ['readable', 'end', 'close']) this.socket.on(event, go);
      });
    }
  }
}
