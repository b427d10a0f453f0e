import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import type { ModelJSON } from '../../engine/model-json';

type Table = 'Folder' | 'Message' | 'Thread';

/** The engine's database, which others only read. It can be missing, or be made anew at any moment. */
export class EngineDatabase {
  constructor(private readonly configDir: string) {}

  object<T extends ModelJSON>(table: Table, id: string): T | undefined {
    return this.objects<T>(`SELECT data FROM ${table} WHERE id = ?`, id)[0];
  }

  folders<T extends ModelJSON>(): T[] {
    return this.objects('SELECT data FROM Folder');
  }

  messagesNamed<T extends ModelJSON>(headerMessageId: string): T[] {
    return this.objects('SELECT data FROM Message WHERE headerMessageId = ?', headerMessageId);
  }

  textOf(messageId: string): string | undefined {
    const sql = 'SELECT value FROM MessageBody WHERE id = ?';
    return this.read(database => {
      const row = database.prepare(sql).get(messageId) as { value: string } | undefined;
      return row?.value;
    });
  }

  objects<T extends ModelJSON>(sql: string, ...values: readonly (string | number)[]): T[] {
    return this.rows<{ data: string }>(sql, ...values).map(({ data }) => JSON.parse(data) as T);
  }

  rows<Row>(sql: string, ...values: readonly (string | number)[]): Row[] {
    return (this.read(database => database.prepare(sql).all(...values)) ?? []) as Row[];
  }

  /** Opened for each look: a file that stays open would be the old one after a repair. */
  private read<T>(look: (database: Sqlite.Database) => T): T | undefined {
    let database: Sqlite.Database;
    try {
      database = new Sqlite(join(this.configDir, 'larchfield.db'), { readonly: true });
    } catch {
      return undefined; // No engine has run here yet.
    }
    try {
      return look(database);
    } catch (error) {
      // An engine is about to make the tables.
      if (/no such table/.test((error as Error).message)) return undefined;
      throw error;
    } finally {
      database.close();
    }
  }
}
