import type { Tables } from '../../engine/database/sqlite-file';
import { readJson, textOf } from '../http/body';
import type { Answer, MailboxExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import type { Session } from '../people/sessions';
import { newToken, tokenHash } from '../secrets';
import type { ServiceDatabase } from '../service-database';

export const devicePasswordTables: Tables = [
  `CREATE TABLE IF NOT EXISTS DevicePassword (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    label TEXT NOT NULL,
    usedAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
  /** Signing out on a computer leaves its mail there, so a password can outlive its session. */
  ['DevicePassword', 'sessionId', 'TEXT'],
];

const DAY = 86_400_000;
const DAYS_UNUSED = 180;

/** By which one computer opens one mailbox. */
export interface DevicePassword {
  /** Tells nothing of the password. */
  readonly id: string;
  readonly personId: string;
  readonly mailboxId: string;
  /** Which session has asked for it. Those from an earlier version have none. */
  readonly sessionId: string | null;
  /** What the computer calls itself. Two can have the same name. */
  readonly label: string;
  /** Unix milliseconds. */
  readonly usedAt: number;
}

export class DevicePasswords {
  constructor(private readonly database: ServiceDatabase) {}

  /** A new one each time: the computer keeps it, and nobody else knows it. */
  issue({ id: sessionId }: Session, mailboxId: string, label: string): string {
    const password = newToken(24);
    this.database.run(
      'DELETE FROM DevicePassword WHERE usedAt < ?',
      Date.now() - DAYS_UNUSED * DAY,
    );
    const { changes } = this.database.run(
      `INSERT INTO DevicePassword (id, personId, mailboxId, label, usedAt, sessionId)
        SELECT ?, personId, ?, ?, ?, id FROM Session WHERE id = ?`,
      tokenHash(password),
      mailboxId,
      label.slice(0, 100),
      Date.now(),
      sessionId,
    );
    // The request can have taken its time, and the person has shut out the computer meanwhile.
    if (changes === 0) throw new Refusal(401, 'Please sign in again.');
    return password;
  }

  /** For the mailbox with that address, as long as its person may use it. */
  find(emailAddress: string, password: string): DevicePassword | undefined {
    const found = this.database.get<DevicePassword>(
      `SELECT DevicePassword.* FROM DevicePassword JOIN Mailbox ON Mailbox.id = mailboxId
        WHERE DevicePassword.id = ? AND emailAddress = ?`,
      tokenHash(password),
      emailAddress.trim(),
    );
    if (!found || !this.isGood(found.id)) return undefined;
    this.database.note('UPDATE DevicePassword SET usedAt = ? WHERE id = ?', Date.now(), found.id);
    return found;
  }

  isGood(id: string): boolean {
    const sql = `SELECT 1 FROM DevicePassword JOIN MailboxAccess USING (personId, mailboxId)
      WHERE id = ? AND isAdded = 1`;
    return this.database.get(sql, id) !== undefined;
  }

  ofPerson(personId: string): DevicePassword[] {
    return this.database.all(
      'SELECT * FROM DevicePassword WHERE personId = ? ORDER BY usedAt DESC',
      personId,
    );
  }

  revoke(id: string): void {
    this.database.run('DELETE FROM DevicePassword WHERE id = ?', id);
  }

  revokeOfSession(sessionId: string): void {
    this.database.run('DELETE FROM DevicePassword WHERE sessionId = ?', sessionId);
  }

  revokeAll(personId: string): void {
    this.database.run('DELETE FROM DevicePassword WHERE personId = ?', personId);
  }
}

/** POST /v1/accounts/:mailbox/device-credential */
export async function issueDevicePassword({
  service,
  session,
  mailbox,
  request,
}: MailboxExchange): Promise<Answer> {
  const label = textOf((await readJson(request))['deviceLabel']) || 'A computer';
  return { password: service.devicePasswords.issue(session, mailbox.id, label) };
}
