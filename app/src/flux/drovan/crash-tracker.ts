const MAX_CRASH_HISTORY = 10;
const CRASH_WINDOW_MS = 5 * 60 * 1000;
const TOO_MANY_CRASHES = 5;

const FIRST_DELAY_MS = 5000;
const LONGEST_DELAY_MS = 5 * 60 * 1000;

/** How long to leave an engine alone after as many recent exits. The first one may be an accident. */
export function relaunchDelayMs(recentExits: number): number {
  if (recentExits <= 1) return 0;
  return Math.min(LONGEST_DELAY_MS, FIRST_DELAY_MS * 2 ** (recentExits - 2));
}

/** What decides whether an engine crashes: with another password it may well run. */
interface EngineRecord {
  readonly id: string;
  readonly settings: object;
  /** When the person has signed in last: doing so once more is a new beginning. */
  readonly authedAt?: number;
}

interface History {
  /** The latest first, by the time since the window was opened: the clock may be set. */
  readonly times: readonly number[];
  readonly hasTooMany: boolean;
}

/** Remembers how the engines fared, as long as their accounts stay as they are. */
export class CrashTracker {
  private readonly histories = new Map<string, History>();

  recordCrash(record: EngineRecord): void {
    const known = this.historyOf(record);
    const times = [performance.now(), ...known.times].slice(0, MAX_CRASH_HISTORY);
    const oldestThatCounts = times[TOO_MANY_CRASHES - 1];
    const hasTooMany =
      known.hasTooMany || (oldestThatCounts !== undefined && isRecent(oldestThatCounts));
    this.histories.set(keyOf(record), { times, hasTooMany });
  }

  /** Stays true until the crashes are forgotten. */
  hasTooManyCrashes(record: EngineRecord): boolean {
    return this.historyOf(record).hasTooMany;
  }

  recentCrashes(record: EngineRecord): number {
    return this.historyOf(record).times.filter(isRecent).length;
  }

  forget(record: EngineRecord): void {
    this.histories.delete(keyOf(record));
  }

  private historyOf(record: EngineRecord): History {
    return this.histories.get(keyOf(record)) ?? { times: [], hasTooMany: false };
  }
}

const isRecent = (time: number) => performance.now() - time < CRASH_WINDOW_MS;

const keyOf = ({ id, settings, authedAt }: EngineRecord) =>
  JSON.stringify({ id, settings, authedAt });
