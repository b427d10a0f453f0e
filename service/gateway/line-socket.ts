import type { X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import type { Socket } from 'node:net';
import { connect as connectTls, createSecureContext, TLSSocket } from 'node:tls';
import { secureOptions, type ServerTrust } from '../../engine/connection/server-trust';

/**
 * Nobody sends more before they have signed in, all lines together: whoever cannot do so must not fill our
 * memory. What nobody reads counts too.
 */
const MOST_BYTES = 131_072;

/** How long somebody may be silent before they have signed in. */
const PATIENCE = 60_000;

/** The other side is gone, or says what nobody says there. */
export class BrokenTalk extends Error {}

/**
 * The beginning of a mail connection, read line by line. Afterwards the socket is handed on with all that
 * has arrived and not been read.
 */
export class LineSocket {
  private received = Buffer.alloc(0);
  private bytesLeft = MOST_BYTES;

  constructor(private socket: Socket) {
    socket.on('error', () => undefined);
    socket.setTimeout(PATIENCE, () => socket.destroy());
  }

  /** By which the other side proves who it is, once the connection is secure. */
  get certificate(): X509Certificate | undefined {
    return this.socket instanceof TLSSocket ? this.socket.getPeerX509Certificate() : undefined;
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
    return (await this.rawBytes(length)).toString('utf8');
  }

  async rawBytes(length: number): Promise<Buffer> {
    while (this.received.length < length) await this.more();
    const bytes = this.received.subarray(0, length);
    this.received = this.received.subarray(length);
    return bytes;
  }

  write(text: string): void {
    if (this.socket.writableLength > MOST_BYTES) throw new BrokenTalk('Nobody reads the answers');
    this.socket.write(text);
  }

  /** Resolves when the other side can take more. */
  async send(data: string | Buffer): Promise<void> {
    if (this.socket.destroyed) throw new BrokenTalk('The connection has ended');
    if (this.socket.write(data)) return;
    await Promise.race([once(this.socket, 'drain'), once(this.socket, 'close')]);
  }

  /** As the client of a server that has agreed to it. */
  secure(server: ServerTrust & { readonly host: string }): Promise<void> {
    const secured = connectTls({ socket: this.socket, ...secureOptions(server) });
    return this.replaceWith(secured, 'secureConnect');
  }

  /** As the server, for a client that has asked for it. */
  secureFor(certificate: { readonly cert: Buffer; readonly key: Buffer }): Promise<void> {
    const secureContext = createSecureContext(certificate);
    const secured = new TLSSocket(this.socket, { isServer: true, secureContext });
    return this.replaceWith(secured, 'secure');
  }

  private async replaceWith(secured: TLSSocket, ready: string): Promise<void> {
    // What has arrived before could have been put there by somebody between.
    this.received = Buffer.alloc(0);
    this.socket.setTimeout(0);
    this.socket = secured;
    secured.on('error', () => undefined);
    secured.setTimeout(PATIENCE, () => secured.destroy());
    await once(secured, ready, { signal: AbortSignal.timeout(PATIENCE) });
  }

  /** The other side has signed in: it may say much, and be silent for long. */
  admit(): void {
    this.bytesLeft = Infinity;
    this.socket.setTimeout(0);
  }

  /** Passes everything on from now on, in both directions, until one side ends. */
  join(other: LineSocket): void {
    // Nobody would end the other side any more. They may have left while that was asked for long.
    if (this.socket.destroyed) return other.destroy();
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
    if (this.socket.destroyed) act();
    else this.socket.on('close', act);
  }

  end(text = ''): void {
    this.socket.end(text);
  }

  destroy(): void {
    this.socket.destroy();
  }

  private async more(): Promise<void> {
    for (;;) {
      const bytes = this.socket.read() as Buffer | null;
      if (bytes) {
        this.bytesLeft -= bytes.length;
        if (this.bytesLeft < 0) throw new BrokenTalk('That is too much before signing in');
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
