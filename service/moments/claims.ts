import type { ServiceDatabase } from '../service-database';
import type { Scope } from './scope';

/** What several devices are told to do, and which one of them does it. */
export const claimTables = [
  `CREATE TABLE IF NOT EXISTS Claim (
    owner TEXT NOT NULL,
    accountId TEXT NOT NULL,
    deed TEXT NOT NULL,
    claimant TEXT NOT NULL,
    claimedAt INTEGER NOT NULL,
    PRIMARY KEY (owner, accountId, deed)
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS ClaimTime ON Claim (claimedAt)',
];

/** A device that has slept for longer reads its mailbox anew, and hears of none of this. */
const KEPT_FOR = 30 * 86_400_000;

export class Claims {
  constructor(private readonly database: ServiceDatabase) {}

  /** Has all that `work` takes written down at once: new mail can come by the hundred. */
  takeAll<T>(work: () => T): T {
    return this.database.write(() => {
      this.database.run('DELETE FROM Claim WHERE claimedAt < ?', Date.now() - KEPT_FOR);
      return work();
    });
  }

  /**
   * Whether the claimant may do it. Asked again, because the answer was lost, it hears the same.
   *
   * @param limit after how many milliseconds nobody counts on the first claimant any more
   */
  take({ owner, accountId }: Scope, deed: string, claimant: string, limit = Infinity): boolean {
    const now = Date.now();
    const before = this.database.get<{ claimant: string; claimedAt: number }>(
      'SELECT claimant, claimedAt FROM Claim WHERE owner = ? AND accountId = ? AND deed = ?',
      owner,
      accountId,
      deed,
    );
    if (before?.claimant === claimant) return true;
    if (before && now - before.claimedAt < limit) return false;
    this.database.run(
      `INSERT OR REPLACE INTO Claim (owner, accountId, deed, claimant, claimedAt)
        VALUES (?, ?, ?, ?, ?)`,
      ...[owner, accountId, deed, claimant, now],
    );
    return true;
  }
}
