import type { LoginRest } from '../../app/src/flux/models/login-rest';
import type { Tables } from '../../engine/database/sqlite-file';
import type { SecretBox } from '../secrets';
import type { ServiceDatabase } from '../service-database';

export const mailboxTables: Tables = [
  /** `number`: what people's clients call it before it is in their mail. */
  `CREATE TABLE IF NOT EXISTS Mailbox (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    emailAddress TEXT NOT NULL UNIQUE COLLATE NOCASE,
    displayName TEXT NOT NULL,
    settings TEXT NOT NULL,
    isAlwaysOn INTEGER NOT NULL DEFAULT 1,
    changedAt INTEGER NOT NULL
  )`,
  ['Mailbox', 'loginRest', 'TEXT'],
  /** `isAdded`: the person has it in their mail, and not only the right to add it. */
  `CREATE TABLE IF NOT EXISTS MailboxAccess (
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    isAdded INTEGER NOT NULL,
    PRIMARY KEY (personId, mailboxId)
  ) WITHOUT ROWID`,
  /** `mailDeletedAt`: in Unix milliseconds. Until then its mail still has to go from the disk. */
  `CREATE TABLE IF NOT EXISTS RemovedMailbox (
    id TEXT PRIMARY KEY,
    mailDeletedAt INTEGER
  ) WITHOUT ROWID`,
  ['RemovedMailbox', 'mailDeletedAt', 'INTEGER'],
];

/** What no server has, such as contacts and drafts, waits so long for the mailbox to come back. */
const KEPT_FOR = 30 * 86_400_000;

export interface Mailbox {
  /** As desktops compute it for the same mailbox, so that both mean the same by an account's id. */
  readonly id: string;
  readonly number: number;
  readonly emailAddress: string;
  readonly displayName: string;
  /** Its engine runs also while no client is there. */
  readonly isAlwaysOn: boolean;
  /** When its servers or passwords were changed last, in Unix milliseconds. */
  readonly changedAt: number;
  /** Since its mail server has refused the password that it has now. */
  readonly loginRest: LoginRest | undefined;
}

/** Servers and passwords, as the engine's account line has them. */
export type MailboxSettings = Readonly<Record<string, unknown>>;

export interface NewMailbox {
  readonly id: string;
  readonly emailAddress: string;
  readonly displayName: string;
  readonly settings: MailboxSettings;
}

type Row = Omit<Mailbox, 'isAlwaysOn' | 'loginRest'> & {
  readonly isAlwaysOn: number;
  readonly loginRest: string | null;
};

const COLUMNS = 'Mailbox.id, number, emailAddress, displayName, isAlwaysOn, changedAt, loginRest';

/** The mailboxes that the operator has registered, and who may use them. */
export class Mailboxes {
  constructor(
    private readonly database: ServiceDatabase,
    private readonly secrets: SecretBox,
  ) {}

  /** False when their passwords were stored with another key. */
  get areReadable(): boolean {
    const [first] = this.all();
    try {
      if (first) this.settingsOf(first.id);
      return true;
    } catch {
      return false;
    }
  }

  get(id: string): Mailbox | undefined {
    return mailboxOf(this.database.get<Row>(`SELECT ${COLUMNS} FROM Mailbox WHERE id = ?`, id));
  }

  named(emailAddress: string): Mailbox | undefined {
    return mailboxOf(
      this.database.get<Row>(
        `SELECT ${COLUMNS} FROM Mailbox WHERE emailAddress = ?`,
        emailAddress.trim(),
      ),
    );
  }

  all(): Mailbox[] {
    return this.database
      .all<Row>(`SELECT ${COLUMNS} FROM Mailbox ORDER BY number`)
      .map(row => mailboxOf(row)!);
  }

  /** Also gives a known mailbox new servers and passwords; its id stays, and with it all its mail. */
  save({ id, emailAddress, displayName, settings }: NewMailbox): Mailbox {
    this.database.run(
      `INSERT INTO Mailbox (id, emailAddress, displayName, settings, changedAt)
        VALUES (?, ?, ?, ?, ?)
        ON CONFLICT (emailAddress) DO UPDATE
          SET settings = excluded.settings, changedAt = excluded.changedAt, loginRest = NULL`,
      id,
      emailAddress.trim(),
      displayName,
      this.secrets.close(JSON.stringify(settings)),
      Date.now(),
    );
    const saved = this.named(emailAddress)!;
    this.forgetRemoved(saved.id);
    return saved;
  }

  /** Whether its engine runs also while no client is there. */
  keepOn(id: string, isAlwaysOn: boolean): void {
    this.database.run('UPDATE Mailbox SET isAlwaysOn = ? WHERE id = ?', Number(isAlwaysOn), id);
  }

  /** The mail server has refused the password, or taken it. One that has been changed meanwhile is another. */
  noteLogin(id: string, changedAt: number, rest: LoginRest | null): void {
    this.database.note(
      'UPDATE Mailbox SET loginRest = ? WHERE id = ? AND changedAt = ?',
      rest && JSON.stringify(rest),
      id,
      changedAt,
    );
  }

  settingsOf(id: string): MailboxSettings {
    const row = this.database.get<{ settings: string }>(
      'SELECT settings FROM Mailbox WHERE id = ?',
      id,
    );
    if (!row) throw new Error(`Mailboxes::settingsOf - there is no mailbox ${id}`);
    return JSON.parse(this.secrets.open(row.settings)) as MailboxSettings;
  }

  /** In the person's mail, their own at the beginning: clients write from the first one. */
  of(personId: string): Mailbox[] {
    return this.withAccess(personId, true);
  }

  /** Those that the person may add to their mail and has not. */
  offeredTo(personId: string): Mailbox[] {
    return this.withAccess(personId, false);
  }

  /** In the person's mail; undefined also for those of others. */
  ofPerson(personId: string, id: string): Mailbox | undefined {
    return this.of(personId).find(mailbox => mailbox.id === id);
  }

  offer(personId: string, id: string): void {
    this.database.run(
      'INSERT OR IGNORE INTO MailboxAccess (personId, mailboxId, isAdded) VALUES (?, ?, 0)',
      personId,
      id,
    );
  }

  /** False when the person has no right to it. */
  add(personId: string, id: string): boolean {
    const { changes } = this.database.run(
      'UPDATE MailboxAccess SET isAdded = 1 WHERE personId = ? AND mailboxId = ?',
      personId,
      id,
    );
    return changes > 0;
  }

  /** Out of the person's mail; they may add it again. */
  takeOut(personId: string, id: string): void {
    this.database.run(
      'UPDATE MailboxAccess SET isAdded = 0 WHERE personId = ? AND mailboxId = ?',
      personId,
      id,
    );
  }

  /** Takes the right to it away. Nobody could remove a mailbox without people: it goes too. */
  withdraw(personId: string, id: string): void {
    this.database.write(() => {
      this.database.run(
        'DELETE FROM MailboxAccess WHERE personId = ? AND mailboxId = ?',
        personId,
        id,
      );
      if (this.peopleOf(id).length > 0) return;
      this.database.run('DELETE FROM Mailbox WHERE id = ?', id);
      this.database.run('INSERT OR IGNORE INTO RemovedMailbox (id) VALUES (?)', id);
    });
  }

  /** The ids of those that were taken away from their last person, and whose mail is still here. */
  removed(): string[] {
    return this.database
      .all<{ id: string }>('SELECT id FROM RemovedMailbox WHERE mailDeletedAt IS NULL')
      .map(({ id }) => id);
  }

  noteDeletedMail(id: string): void {
    const sql = 'UPDATE RemovedMailbox SET mailDeletedAt = ? WHERE id = ?';
    this.database.run(sql, Date.now(), id);
  }

  /** The ids of those that nobody will bring back. */
  longGone(): string[] {
    return this.database
      .all<{
        id: string;
      }>('SELECT id FROM RemovedMailbox WHERE mailDeletedAt < ?', Date.now() - KEPT_FOR)
      .map(({ id }) => id);
  }

  /** Nothing is left of it, or it is here again. */
  forgetRemoved(id: string): void {
    this.database.run('DELETE FROM RemovedMailbox WHERE id = ?', id);
  }

  /** Everybody who may use it. */
  peopleOf(id: string): string[] {
    return this.database
      .all<{
        personId: string;
      }>('SELECT personId FROM MailboxAccess WHERE mailboxId = ? ORDER BY personId', id)
      .map(({ personId }) => personId);
  }

  private withAccess(personId: string, isAdded: boolean): Mailbox[] {
    return this.database
      .all<Row>(
        `SELECT ${COLUMNS} FROM MailboxAccess JOIN Mailbox ON Mailbox.id = mailboxId
          WHERE personId = ? AND isAdded = ?
          ORDER BY emailAddress = (SELECT emailAddress FROM Person WHERE id = personId) DESC, number`,
        personId,
        Number(isAdded),
      )
      .map(row => mailboxOf(row)!);
  }
}

function mailboxOf(row: Row | undefined): Mailbox | undefined {
  if (!row) return undefined;
  const loginRest = row.loginRest === null ? undefined : (JSON.parse(row.loginRest) as LoginRest);
  return { ...row, isAlwaysOn: row.isAlwaysOn === 1, loginRest };
}
