import { createServer, connect, type AddressInfo, type Server, type Socket } from 'node:net';
import { PassThrough, Transform, type Duplex, type TransformCallback } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';

export interface Rewriting {
  readonly commands?: Duplex;
  readonly answers?: Duplex;
}

/** So much goes at once before the other connections have their turn, in milliseconds. */
const LONGEST_TURN = 20;

/** One direction of somebody's line to the internet, which all their connections share. */
export class Lane {
  /** May change at any moment. */
  bytesPerSecond = Infinity;
  private freeAt = 0;

  get bytesPerTurn(): number {
    return Math.max(1, Math.floor((this.bytesPerSecond * LONGEST_TURN) / 1000));
  }

  /** Resolves once they have gone through. */
  async carry(bytes: number): Promise<void> {
    const duration = (bytes / this.bytesPerSecond) * 1000;
    this.freeAt = Math.max(this.freeAt, performance.now()) + duration;
    await pause(this.freeAt - performance.now());
  }
}

/**
 * The way to one server port: everything a client sends passes here, so that a test can make the
 * way long or narrow, cut it, or let it die without a word.
 */
export class Network {
  readonly up: Lane;
  readonly down: Lane;
  /** Time added to each round trip, in milliseconds. May change at any moment. */
  latency = 0;
  /** While true, new connections are closed at once. */
  offline = false;
  /** Answers new connections in place of the server, as the sign-in page of a hotel does on every port. */
  stranger: string | undefined;
  /** How many connections were made so far, refused ones included. */
  connectionCount = 0;
  /** Sees what a client sends before it gets any further: the place to cut the connection at some command. */
  beforeCommand: ((text: string) => void) | undefined;

  private readonly open = new Set<Connection>();
  private bytesLeft = Infinity;

  /** @param line the network whose line to the internet this one shares */
  constructor(line?: Network) {
    this.up = line?.up ?? new Lane();
    this.down = line?.down ?? new Lane();
  }

  get openConnections(): number {
    return this.open.size;
  }

  /** Drops all connections. */
  cut(): void {
    for (const connection of this.open) connection.cut();
  }

  /** Drops all connections as soon as the server has sent this many more bytes, and only once. */
  cutAfter(bytes: number): void {
    this.bytesLeft = bytes;
  }

  /**
   * Lets the open connections die without notice, as after a night's sleep: nothing more gets
   * through, and neither side hears that the other is gone. New connections work.
   */
  silence(): void {
    for (const connection of this.open) connection.silent = true;
  }

  /**
   * Takes a port of this machine, a free one if none is named. Everything goes where `target` says then.
   * `rewriting` makes what changes the commands and answers of a connection.
   */
  async lead(
    target: () => { host: string; port: number },
    from: { host: string; port?: number } = { host: '127.0.0.1' },
    rewriting: () => Rewriting = () => ({}),
  ): Promise<{ port: number; close(): Promise<void> }> {
    const server = createServer({ allowHalfOpen: true }, client => {
      this.connectionCount += 1;
      if (this.offline) return void client.destroy();
      if (this.stranger) return void client.on('error', () => {}).end(this.stranger);
      const connection = new Connection(
        this,
        client,
        connect({ ...target(), allowHalfOpen: true }),
        rewriting(),
      );
      this.open.add(connection);
      connection.whenClosed(() => this.open.delete(connection));
    });
    await listen(server, from);
    return {
      port: (server.address() as AddressInfo).port,
      close: () =>
        new Promise(resolve => {
          server.close(() => resolve());
          this.cut();
        }),
    };
  }

  /** Counts what the server sends; false when the line breaks here. */
  mayPass(bytes: number): boolean {
    this.bytesLeft -= bytes;
    if (this.bytesLeft >= 0) return true;
    this.bytesLeft = Infinity;
    return false;
  }
}

class Connection {
  silent = false;
  private readonly lines: readonly Line[];

  constructor(
    network: Network,
    private readonly client: Socket,
    private readonly server: Socket,
    { commands = new PassThrough(), answers = new PassThrough() }: Rewriting,
  ) {
    for (const socket of [client, server]) {
      socket.setNoDelay(true);
      socket.on('error', () => {}); // 'close' follows, and ends the other side
      socket.on('close', () => this.cut());
    }
    const mayPass = (chunk: Buffer) => {
      if (network.mayPass(chunk.length)) return true;
      this.cut();
      return false;
    };
    const isHeard = (chunk: Buffer) => {
      network.beforeCommand?.(chunk.toString('latin1'));
      return !this.silent && !client.destroyed;
    };
    const there = new Line(network, network.up, isHeard);
    const back = new Line(network, network.down, chunk => !this.silent && mayPass(chunk));
    this.lines = [there, back];
    client.pipe(there).pipe(commands).pipe(server);
    server.pipe(answers).pipe(back).pipe(client);
  }

  cut(): void {
    for (const stream of [this.client, this.server, ...this.lines]) stream.destroy();
  }

  whenClosed(listener: () => void): void {
    this.client.once('close', listener);
  }
}

/** More than this on its way makes the sender wait, as a real line does. */
const BYTES_UNDER_WAY = 4_000_000;

/** One direction of a connection: delivers everything in order, half a round trip later. */
class Line extends Transform {
  private readonly underWay: Buffer[] = [];
  private bytesUnderWay = 0;
  private lastArrival = 0;
  private senderWaits: (() => void) | undefined;
  private whenEmpty: (() => void) | undefined;

  constructor(
    private readonly network: Network,
    private readonly lane: Lane,
    private readonly passes: (chunk: Buffer) => boolean,
  ) {
    super();
  }

  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    if (this.lane.bytesPerSecond === Infinity) this.send(chunk, done);
    else void this.squeeze(chunk, done);
  }

  /** A little at a time, so that all connections of the line get their share. */
  private async squeeze(chunk: Buffer, done: () => void): Promise<void> {
    let rest = chunk;
    while (rest.length > 0 && !this.destroyed) {
      const turn = rest.subarray(0, this.lane.bytesPerTurn);
      rest = rest.subarray(turn.length);
      await this.lane.carry(turn.length);
      await new Promise<void>(resolve => this.send(turn, resolve));
    }
    done();
  }

  private send(chunk: Buffer, done: () => void): void {
    const now = performance.now();
    // Never before what was sent earlier, also when the latency has just been lowered.
    this.lastArrival = Math.max(this.lastArrival, now + this.network.latency / 2);
    if (this.underWay.length === 0 && this.lastArrival <= now) {
      if (this.passes(chunk)) this.push(chunk);
      return done();
    }
    this.underWay.push(chunk);
    this.bytesUnderWay += chunk.length;
    this.senderWaits = done;
    this.letSenderGoOn();
    setTimeout(() => this.deliverNext(), this.lastArrival - now);
  }

  override _read(size: number): void {
    this.letSenderGoOn();
    super._read(size);
  }

  override _flush(done: TransformCallback): void {
    if (this.underWay.length === 0) done();
    else this.whenEmpty = done;
  }

  /** Takes the oldest, whichever timer called: two timers may ring in the wrong order. */
  private deliverNext(): void {
    if (this.destroyed) return;
    const chunk = this.underWay.shift()!;
    this.bytesUnderWay -= chunk.length;
    if (this.passes(chunk)) this.push(chunk);
    this.letSenderGoOn();
    if (this.underWay.length === 0) this.whenEmpty?.();
  }

  private letSenderGoOn(): void {
    if (this.bytesUnderWay + this.readableLength >= BYTES_UNDER_WAY) return;
    const goOn = this.senderWaits;
    this.senderWaits = undefined;
    goOn?.();
  }
}

function listen(
  server: Server,
  { host, port = 0 }: { host: string; port?: number },
): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, resolve);
  });
}
