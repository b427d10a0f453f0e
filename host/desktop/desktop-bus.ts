import { SessionBus } from '../session-bus';

const RETRY_MS = 10_000;

type BusUser = (bus: SessionBus) => Promise<void>;

/**
 * The session bus for as long as the program runs. Programs at login start in any order, and a desktop
 * can be started anew around them: a bus that comes later, or again, is taken up.
 */
export class DesktopBus {
  private bus: SessionBus | null = null;
  private readonly users: BusUser[] = [];
  private attempt: Promise<void> = Promise.resolve();
  private timer: NodeJS.Timeout | undefined;
  private isClosed = false;
  private readonly missed = new Set<string>();

  constructor(private readonly log: (message: string, error?: unknown) => void) {}

  open(): void {
    this.attempt = this.connect();
  }

  /** Null where there is none. */
  async current(): Promise<SessionBus | null> {
    await this.attempt;
    return this.bus;
  }

  /** Calls back with this connection and with every later one. */
  onConnect(use: BusUser): void {
    this.users.push(use);
    if (this.bus) this.hand(this.bus, use);
  }

  /** Notes, once, what this desktop does not offer. That is no fault, but somebody may wonder. */
  lacks(what: string): void {
    if (!this.missed.has(what)) console.warn(`This desktop has no ${what}`);
    this.missed.add(what);
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.timer);
    this.bus?.close();
  }

  private async connect(): Promise<void> {
    try {
      const bus = await SessionBus.connect();
      if (this.isClosed) return bus.close();
      this.bus = bus;
      void bus.ended.then(() => this.lost());
      for (const use of this.users) this.hand(bus, use);
    } catch {
      this.lacks('session bus: notifications, tray and colours are missing');
      this.lost();
    }
  }

  private lost(): void {
    this.bus = null;
    if (this.isClosed) return;
    this.timer = setTimeout(() => this.open(), RETRY_MS);
    this.timer.unref();
  }

  private hand(bus: SessionBus, use: BusUser): void {
    use(bus).catch(error => {
      if (!bus.isClosed) this.log('A service of the desktop could not be used', error);
    });
  }
}
