/**
 * One direction of the talk between a page and the main process. The sender numbers what it sends
 * and keeps it until it is confirmed, so that it can be sent once more: after a lost connection, or
 * along with a synchronous request that would otherwise overtake it. The receiver drops repeats.
 *
 * Messages are single lines of text. They travel in frames: a number, then the messages.
 */
export class Outbox {
  private waiting: string[] = [];
  private urgent: string[] = [];
  private unconfirmed: Frame[] = [];
  private unconfirmedSize = 0;
  private lastNumber = 0;
  private isFlushPlanned = false;
  private transmit: ((frame: string) => void) | null = null;

  /**
   * @param pace how many characters may be under way at once. With a busy receiver the rest waits
   *   here, where something urgent can still overtake it.
   */
  constructor(private readonly pace: number) {}

  connect(transmit: (frame: string) => void) {
    this.transmit = transmit;
    for (const frame of this.unconfirmed) transmit(frame.text);
    this.flush();
  }

  disconnect() {
    this.transmit = null;
  }

  add(message: string, isUrgent = false) {
    (isUrgent ? this.urgent : this.waiting).push(message);
    if (this.isFlushPlanned) return;
    // The first message leaves at once, even when its sender stays busy for long. What follows in
    // the same turn travels together: a first sync sends a hundred thousand.
    this.isFlushPlanned = true;
    queueMicrotask(() => {
      this.isFlushPlanned = false;
      this.flush();
    });
    this.flush();
  }

  /** The receiver has handled everything up to this frame. */
  confirm(number: number) {
    let count = 0;
    for (const frame of this.unconfirmed) {
      if (frame.number > number) break;
      this.unconfirmedSize -= frame.text.length;
      count++;
    }
    this.unconfirmed.splice(0, count);
    this.flush();
  }

  /** Whatever the receiver may not have seen yet, in order. */
  unconfirmedFrames(): string[] {
    while (this.waiting.length > 0 || this.urgent.length > 0) this.nextFrame();
    return this.unconfirmed.map(frame => frame.text);
  }

  confirmAll() {
    this.confirm(this.lastNumber);
  }

  /** Sends what would otherwise wait for the end of the turn. */
  flush() {
    while (this.transmit && this.hasNext()) this.transmit(this.nextFrame());
  }

  private hasNext(): boolean {
    if (this.urgent.length > 0) return true;
    return this.waiting.length > 0 && this.unconfirmedSize < this.pace;
  }

  private nextFrame(): string {
    const source = this.urgent.length > 0 ? this.urgent : this.waiting;
    let size = 0;
    let count = 0;
    while (count < source.length && size < FRAME_SIZE) size += source[count++]!.length;
    const number = ++this.lastNumber;
    const text = [number, ...source.splice(0, count)].join('\n');
    this.unconfirmed.push({ number, text });
    this.unconfirmedSize += text.length;
    return text;
  }
}

/** Small enough that a page never notices the work one frame makes. */
const FRAME_SIZE = 64 * 1024;

interface Frame {
  readonly number: number;
  readonly text: string;
}

/** The receiving end of an `Outbox`. */
export class Inbox {
  private lastNumber = 0;

  /** The messages of a frame; none when they have been here before. */
  open(frame: string): string[] {
    const [number, ...messages] = frame.split('\n');
    if (Number(number) <= this.lastNumber) return [];
    this.lastNumber = Number(number);
    return messages;
  }

  /** What to tell the sender once the messages are handled. */
  get confirmation(): string {
    return `${CONFIRMATION}${this.lastNumber}`;
  }
}

const CONFIRMATION = '+';

/** The number that a text confirms, or nothing when it is a frame. */
export function confirmedNumber(text: string): number | undefined {
  return text.startsWith(CONFIRMATION) ? Number(text.slice(1)) : undefined;
}
