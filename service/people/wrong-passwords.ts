const MOST_KEYS = 10_000;

/**
 * Counts tries with wrong passwords, for each person and network address together: strangers could
 * otherwise lock people out.
 */
export class WrongPasswords {
  private readonly tries = new Map<string, number[]>();

  constructor(
    private readonly most: number,
    private readonly minutes: number,
  ) {}

  areTooMany(key: string): boolean {
    return this.recent(key).length >= this.most;
  }

  note(key: string): void {
    // Whoever tries one name after the other must not fill the memory.
    if (this.tries.size > MOST_KEYS) for (const each of this.tries.keys()) this.recent(each);
    this.tries.set(key, [...this.recent(key), Date.now()]);
  }

  forget(key: string): void {
    this.tries.delete(key);
  }

  private recent(key: string): number[] {
    const since = Date.now() - this.minutes * 60_000;
    const recent = (this.tries.get(key) ?? []).filter(time => time > since);
    if (recent.length === 0) this.tries.delete(key);
    return recent;
  }
}
