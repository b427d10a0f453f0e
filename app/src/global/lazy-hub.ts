import { DatabaseObjectRegistry } from '../registries/database-object-registry';

/** Until the window shows its mail, which must not wait for anything that nobody sees yet. */
const PRELOAD_DELAY_MS = 1500;
/** At the latest, each further part loads after this. */
const IDLE_LIMIT_MS = 5000;

/**
 * Shared things by name, each of which loads its module when it is first read. The build makes one
 * of the list in `quenby-exports.ts`, and another of that in `quenby-component-kit.ts`.
 */
export class LazyHub {
  readonly members: Record<string, unknown> = {};
  /**
   * What modules import. For each of them the bundle copies every name that this has of its own, hundreds
   * of times at each start: so it inherits them all.
   */
  readonly exports: object = Object.create(this.members, { __esModule: { value: true } });

  constructor(private readonly hubName: string) {}

  lazyLoad(name: string, loader: () => unknown): void {
    const { members } = this;
    if (name in members) {
      throw new Error(`Fatal error: Duplicate entry in ${this.hubName}: ${name}`);
    }
    Object.defineProperty(members, name, {
      configurable: true,
      enumerable: true,
      get() {
        const value = loader();
        // A module that is still loading has nothing to give yet: the next reader asks again.
        if (value !== undefined) Object.defineProperty(members, name, { value, enumerable: true });
        return value;
      },
    });
  }

  /** A class whose objects carry its name in `__cls`. Only the first of them loads its module. */
  lazyLoadAndRegister(name: string, loader: () => unknown): void {
    this.lazyLoad(name, loader);
    DatabaseObjectRegistry.register(name, () => this.members[name] as never);
  }

  /** Stores that nobody names still listen from the window's first moment. */
  loadBehindBoot(names: readonly string[]): void {
    queueMicrotask(() => {
      for (const name of names) void this.members[name];
    });
  }

  /** Loads every member before somebody waits for it, the last ones first. */
  loadWhenIdle(): void {
    const names = Object.keys(this.members);
    const loadSome = (idle: IdleDeadline) => {
      while (names.length > 0) {
        void this.members[names.pop()!];
        if (idle.timeRemaining() <= 0) return whenIdle();
      }
    };
    const whenIdle = () => void requestIdleCallback(loadSome, { timeout: IDLE_LIMIT_MS });
    setTimeout(whenIdle, PRELOAD_DELAY_MS);
  }
}
