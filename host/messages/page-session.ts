import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { PageAnswers, PageRole, WindowHandler } from '../page-link';
import { HOST_CHANNEL_PREFIX, URGENT_REQUESTS, hostChannels } from './channels';
import { fieldsOfError, textOfValue, valueOfText, type Base64 } from './copies';
import { Inbox, Outbox, confirmedNumber } from './ordered-line';

/** Who answers the pages, by channel. */
export interface PageHandlers {
  readonly onPage: Map<string, WindowHandler>;
  readonly onPageSync: Map<string, WindowHandler>;
  log(message: string, error?: unknown): void;
}

const base64: Base64 = {
  encode: bytes => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: text => new Uint8Array(Buffer.from(text, 'base64')),
};

/** With more than this under way, a query's answer would wait noticeably behind engine output. */
const PACE = 256 * 1024;

/** The talk with a window's page, from the moment it is admitted until the next one is. */
export class PageSession {
  readonly secret = randomBytes(32).toString('base64url');
  private outbox = new Outbox(PACE);
  private inbox = new Inbox();
  private socket: WebSocket | null = null;
  private hasBooted = false;
  private waitingCalls = 0;
  private pongs: (() => void)[] = [];

  constructor(
    readonly windowId: number,
    private readonly role: PageRole,
    private readonly handlers: PageHandlers,
    private readonly ownAnswers: PageAnswers = {},
  ) {}

  /** A page load begins. After a crash it does so a second time, and the first talk is void. */
  boot() {
    if (this.hasBooted) {
      this.close();
      this.outbox = new Outbox(PACE);
      this.inbox = new Inbox();
    }
    this.hasBooted = true;
  }

  connect(socket: WebSocket) {
    this.socket?.terminate();
    this.socket = socket;
    socket.on('message', data => this.receive(String(data)));
    socket.on('close', () => {
      if (this.socket === socket) this.close();
    });
    // A broken connection also closes, and the page comes back.
    socket.on('error', () => {});
    this.outbox.connect(frame => socket.send(frame));
  }

  close() {
    this.outbox.disconnect();
    this.socket?.terminate();
    this.socket = null;
  }

  send(channel: string, args: readonly unknown[], isUrgent = false) {
    this.outbox.add(textOfValue(['send', channel, args], base64), isUrgent);
  }

  /** Stands beside a synchronous call from its first byte to the answer. */
  async duringCall<Result>(work: () => Promise<Result>): Promise<Result> {
    this.waitingCalls++;
    try {
      return await work();
    } finally {
      this.waitingCalls--;
    }
  }

  /**
   * Answers a synchronous call: first the messages that it has overtaken, then the call itself.
   *
   * @param body the frames and the call, parted by empty lines
   */
  answerNow(body: string): string {
    const frames = body.split('\n\n');
    const [channel, args] = valueOfText(frames.pop()!, base64);
    for (const frame of frames) this.handleFrame(frame);
    try {
      return textOfValue(['answer', this.resultNow(channel, args)], base64);
    } catch (error) {
      return textOfValue(['failure', fieldsOfError(error)], base64);
    }
  }

  async isResponding(withinMs: number): Promise<boolean> {
    if (!this.socket) return true; // still loading
    const answered = await new Promise<boolean>(resolve => {
      const timer = setTimeout(() => resolve(false), withinMs);
      this.pongs.push(() => {
        clearTimeout(timer);
        resolve(true);
      });
      this.send(hostChannels.ping, [], true);
    });
    return answered || this.waitingCalls > 0;
  }

  private receive(text: string) {
    const confirmed = confirmedNumber(text);
    if (confirmed !== undefined) {
      this.outbox.confirm(confirmed);
      return;
    }
    this.handleFrame(text);
    this.socket?.send(this.inbox.confirmation);
  }

  private handleFrame(frame: string) {
    for (const message of this.inbox.open(frame)) {
      const [form, ...rest] = valueOfText(message, base64);
      if (form === 'send') this.handleMessage(rest[0], rest[1]);
      else void this.handleRequest(rest[0], rest[1], rest[2]);
    }
  }

  private handleMessage(channel: string, args: unknown[]) {
    if (channel === hostChannels.pong) {
      for (const pong of this.pongs.splice(0)) pong();
      return;
    }
    if (!this.mayUse(channel)) return;
    this.run(channel, args).catch(error => {
      this.handlers.log(`A message of a page on "${channel}" failed`, error);
    });
  }

  private async handleRequest(id: number, channel: string, args: unknown[]) {
    // When the page loads again meanwhile, the new one has requests of its own with these numbers.
    const { outbox } = this;
    let answer: string;
    try {
      const isOwn = Object.hasOwn(this.ownAnswers, channel);
      if (!isOwn && !this.mayUse(channel)) {
        throw new Error(`${channel} is only available to Quenby windows.`);
      }
      if (!isOwn && !this.handlers.onPage.has(channel)) {
        throw new Error(`Nobody answers "${channel}"`);
      }
      const result = isOwn ? this.ownAnswers[channel]!(...args) : this.run(channel, args);
      answer = textOfValue(['answer', id, await result], base64);
    } catch (error) {
      answer = textOfValue(['failure', id, fieldsOfError(error)], base64);
    }
    outbox.add(answer, URGENT_REQUESTS.has(channel));
  }

  /** Calls the handler before it returns, so that messages are handled in their order. */
  private async run(channel: string, args: unknown[]): Promise<unknown> {
    return this.handlers.onPage.get(channel)?.(this.windowId, ...args);
  }

  private resultNow(channel: string, args: unknown[]): unknown {
    const handler = this.mayUse(channel) && this.handlers.onPageSync.get(channel);
    if (!handler) throw new Error(`Nobody answers "${channel}" at once`);
    const result = handler(this.windowId, ...args);
    if (result instanceof Promise) {
      throw new Error(`"${channel}" must be answered at once: the page stands still meanwhile`);
    }
    return result;
  }

  private mayUse(channel: string): boolean {
    return this.role === 'product' || channel.startsWith(HOST_CHANNEL_PREFIX);
  }
}
