import type { Service } from '../service';
import { MailboxEngine } from './mailbox-engine';

const MINUTE = 60_000;
/** Each takes some 100 MB. Those whose mailbox nobody looks at take turns. */
const MOST_AT_ONCE = 10;

/** The engines of all mailboxes: who runs, and who rests. */
export class Engines {
  private readonly engines = new Map<string, MailboxEngine>();
  private timer: NodeJS.Timeout | undefined;
  /** The mailbox whose turn was last. */
  private lastTurn = '';

  constructor(private readonly service: Service) {}

  of(mailboxId: string): MailboxEngine {
    let engine = this.engines.get(mailboxId);
    if (!engine) {
      engine = new MailboxEngine(this.service, mailboxId);
      this.engines.set(mailboxId, engine);
      this.service.sending.watch(engine);
    }
    return engine;
  }

  start(): void {
    this.arrange();
    this.timer = setInterval(() => this.arrange(), MINUTE);
  }

  /** Resolves when all have printed what they had stored. */
  async end(): Promise<void> {
    clearInterval(this.timer);
    await Promise.all([...this.engines.values()].map(engine => engine.stop()));
    for (const { log } of this.engines.values()) log.close();
  }

  private arrange(): void {
    const mailboxes = this.service.mailboxes.all();
    const needed = mailboxes.filter(({ id }) => this.of(id).isNeeded);
    const others = mailboxes.filter(mailbox => mailbox.isAlwaysOn && !needed.includes(mailbox));
    const turns = inTurn(
      others.map(({ id }) => id),
      this.lastTurn,
      Math.max(MOST_AT_ONCE - needed.length, 1),
    );
    this.lastTurn = turns.at(-1) ?? '';
    const running = new Set([...needed.map(({ id }) => id), ...turns]);
    for (const { id } of mailboxes) {
      if (running.has(id)) this.of(id).start();
      else if (this.of(id).isRunning) void this.of(id).stop();
    }
  }
}

/** So many of them, beginning behind the one whose turn was last. */
export function inTurn(ids: readonly string[], last: string, room: number): string[] {
  const next = ids.indexOf(last) + 1;
  return [...ids.slice(next), ...ids.slice(0, next)].slice(0, room);
}
