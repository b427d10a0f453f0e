import type Sqlite from 'better-sqlite3';

/** What SQLite stores and gives back. */
export type Value = string | number | null;

/** A database file whose statements are prepared once, however often they run. */
export class SqliteFile {
  /** Called when the file turns out to be damaged: nothing more can be done with it. */
  onDamage: (error: Error) => void = () => undefined;
  /** Called after each transaction that was written. */
  onWrite: () => void = () => undefined;
  private readonly statements = new Map<string, Sqlite.Statement>();

  constructor(readonly sqlite: Sqlite.Database) {}

  get<Row>(sql: string, ...values: readonly Value[]): Row | undefined {
    return this.running(() => this.prepared(sql).get(...values) as Row | undefined);
  }

  all<Row>(sql: string, ...values: readonly Value[]): Row[] {
    return this.running(() => this.prepared(sql).all(...values) as Row[]);
  }

  run(sql: string, ...values: readonly Value[]): Sqlite.RunResult {
    return this.running(() => this.prepared(sql).run(...values));
  }

  /** All or nothing. Takes the right to write at once: one that is asked for later can fail midway. */
  write<T>(work: () => T): T {
    if (this.sqlite.inTransaction) throw new Error('SqliteFile::write - already writing');
    this.run('BEGIN IMMEDIATE');
    try {
      const result = work();
      this.run('COMMIT');
      this.onWrite();
      return result;
    } catch (error) {
      // SQLite has rolled back by itself after some errors, such as a full disk.
      if (this.sqlite.inTransaction) this.run('ROLLBACK');
      throw error;
    }
  }

  close(): void {
    this.sqlite.close();
  }

  private running<T>(statement: () => T): T {
    try {
      return statement();
    } catch (error) {
      if (/^SQLITE_(CORRUPT|NOTADB)/.test(String((error as { code?: string }).code))) {
        this.onDamage(error as Error);
      }
      throw error;
    }
  }

  private prepared(sql: string): Sqlite.Statement {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.sqlite.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }
}
