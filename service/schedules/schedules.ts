import type { TrackedText } from '../../app/src/flux/models/send-schedule';
import type { ServiceDatabase } from '../service-database';

export const scheduleTables = [
  /**
   * `given`: the moment by the client's clock, and `due` by ours, both in Unix seconds. Whatever has ended
   * a schedule, the same one can come once more: requests are repeated.
   */
  `CREATE TABLE IF NOT EXISTS Schedule (
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    headerMessageId TEXT NOT NULL,
    given INTEGER NOT NULL,
    due INTEGER NOT NULL,
    isOver INTEGER NOT NULL DEFAULT 0,
    tracked TEXT,
    PRIMARY KEY (mailboxId, headerMessageId, given)
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS ScheduleDue ON Schedule (due) WHERE isOver = 0',
];

const DAY = 86_400;

export interface ScheduledDraft {
  readonly mailboxId: string;
  readonly headerMessageId: string;
}

export interface Schedule {
  readonly given: number;
  readonly due: number;
  /** Sent, undone or replaced. */
  readonly isOver: boolean;
}

/** When drafts are to be sent, kept outside of the engines: they rest, and are woken in time. */
export class Schedules {
  constructor(private readonly database: ServiceDatabase) {}

  /** `moment`: as the client has given it, or as we have answered. */
  find({ mailboxId, headerMessageId }: ScheduledDraft, moment: number): Schedule | undefined {
    // By our own answer only while it stands: a new schedule can be given for the same second.
    const row = this.database.get<{ given: number; due: number; isOver: number }>(
      `SELECT given, due, isOver FROM Schedule WHERE mailboxId = ? AND headerMessageId = ?
        AND (given = ? OR (due = ? AND isOver = 0)) ORDER BY isOver`,
      mailboxId,
      headerMessageId,
      moment,
      moment,
    );
    return row && { ...row, isOver: row.isOver === 1 };
  }

  /** Somebody has taken back what was to be sent at that moment, and the engine may not know yet. */
  isTakenBack({ mailboxId, headerMessageId }: ScheduledDraft, due: number): boolean {
    const row = this.database.get<{ isOver: number | null }>(
      `SELECT MIN(isOver) AS isOver FROM Schedule
        WHERE mailboxId = ? AND headerMessageId = ? AND due = ?`,
      mailboxId,
      headerMessageId,
      due,
    );
    return row?.isOver === 1;
  }

  /** When the draft is to be sent as things stand, in Unix seconds. */
  momentOf({ mailboxId, headerMessageId }: ScheduledDraft): number | undefined {
    const sql =
      'SELECT due FROM Schedule WHERE mailboxId = ? AND headerMessageId = ? AND isOver = 0';
    return this.database.get<{ due: number }>(sql, mailboxId, headerMessageId)?.due;
  }

  /** Takes the place of the one that stands. */
  add(draft: ScheduledDraft, given: number, due: number): void {
    this.database.write(() => {
      this.endAll(draft);
      this.database.run(
        'INSERT INTO Schedule (mailboxId, headerMessageId, given, due) VALUES (?, ?, ?, ?)',
        draft.mailboxId,
        draft.headerMessageId,
        given,
        due,
      );
    });
  }

  endAll({ mailboxId, headerMessageId }: ScheduledDraft): void {
    this.database.run(
      'UPDATE Schedule SET isOver = 1, tracked = NULL WHERE mailboxId = ? AND headerMessageId = ?',
      mailboxId,
      headerMessageId,
    );
  }

  keepTracked({ mailboxId, headerMessageId }: ScheduledDraft, given: number, copy: TrackedText) {
    this.database.run(
      'UPDATE Schedule SET tracked = ? WHERE mailboxId = ? AND headerMessageId = ? AND given = ?',
      JSON.stringify(copy),
      mailboxId,
      headerMessageId,
      given,
    );
  }

  trackedCopy({ mailboxId, headerMessageId }: ScheduledDraft): TrackedText | undefined {
    const row = this.database.get<{ tracked: string }>(
      `SELECT tracked FROM Schedule
        WHERE mailboxId = ? AND headerMessageId = ? AND isOver = 0 AND tracked IS NOT NULL`,
      mailboxId,
      headerMessageId,
    );
    return row && (JSON.parse(row.tracked) as TrackedText);
  }

  /** What was to be sent before the given Unix second and still stands. */
  dueBefore(second: number): (ScheduledDraft & Pick<Schedule, 'due'>)[] {
    this.database.run('DELETE FROM Schedule WHERE isOver = 1 AND due < ?', second - 2 * DAY);
    return this.database.all(
      'SELECT mailboxId, headerMessageId, due FROM Schedule WHERE isOver = 0 AND due < ?',
      second,
    );
  }

  /** Whether the mailbox has something to send that is late. */
  areLate(mailboxId: string): boolean {
    const sql = 'SELECT 1 FROM Schedule WHERE isOver = 0 AND due < ? AND mailboxId = ? LIMIT 1';
    return this.database.get(sql, Math.floor(Date.now() / 1000), mailboxId) !== undefined;
  }

  /** There is nothing to send any more. Should the draft turn up again, its own word counts. */
  forget({ mailboxId, headerMessageId }: ScheduledDraft): void {
    this.database.run(
      'DELETE FROM Schedule WHERE mailboxId = ? AND headerMessageId = ?',
      mailboxId,
      headerMessageId,
    );
  }
}
