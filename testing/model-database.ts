/*
 * Gives tests a SQLite file with the tables of the models, and answers model queries from it. The
 * constructor registers the classes before it creates the tables. Queries made by `findAll` carry
 * this object as their database, and `run` turns their SQL into models. Writing goes through
 * `persist` and `unpersist`, which return a change record, so a test can pass on what has changed.
 * `close` ends its use.
 */
import Database from 'better-sqlite3';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  buildPersistStatements,
  buildUnpersistStatements,
} from '../app/src/flux/models/database-rows';
import { accessStatements, schemaStatements } from '../app/src/flux/models/database-schema';
import type { Model } from '../app/src/flux/models/model';
import { modelClasses, registerModelClasses } from '../app/src/flux/models/model-classes';
import {
  ModelQuery,
  type Predicates,
  type QueryDatabase,
  type Row,
} from '../app/src/flux/models/query';
import type { ChangeRecord } from '../app/src/flux/models/query-subscription';
import { Task } from '../app/src/flux/tasks/task';
import { DatabaseObjectRegistry } from '../app/src/registries/database-object-registry';

/** A real database file with the client's tables, for what queries it. */
export class ModelDatabase implements QueryDatabase {
  readonly sqlite: Database.Database;
  /** The statements of the queries run so far. */
  readonly log: string[] = [];
  private readonly directory: string;
  /**
   * Decides whether `close` deletes the folder: one that the caller has named is left in place.
   */
  private readonly isOwnDirectory: boolean;

  /** @param directory where a window looks for it; otherwise a folder that goes with it */
  constructor(directory?: string) {
    this.directory = directory ?? mkdtempSync(join(tmpdir(), 'quenby-models-'));
    this.isOwnDirectory = !directory;
    registerModelClasses();
    DatabaseObjectRegistry.register('Task', () => Task);
    this.sqlite = new Database(join(this.directory, 'larchfield.db'));
    // With a write-ahead log, other connections can read while this one writes.
    this.sqlite.pragma('journal_mode = WAL');
    // SQLite doesn't wait for the disk, which saves time; a power cut could cost data that a test
    // doesn't need afterwards.
    this.sqlite.pragma('synchronous = OFF');
    for (const sql of [...schemaStatements([...modelClasses, Task]), ...accessStatements]) {
      this.sqlite.exec(sql);
    }
  }

  findAll<M extends Model>(
    klass: new (data?: object) => M,
    predicates: Predicates = [],
  ): ModelQuery<M> {
    // Without predicates the list is empty, and nothing is read until the query is run.
    return new ModelQuery<M>(klass as never, this).where(predicates);
  }

  /**
   * The default holds for a missing second argument alone: `run(query, {})` leaves `format`
   * undefined and returns the unformatted result.
   */
  async run(query: ModelQuery<any, any>, { format } = { format: true }): Promise<unknown> {
    const sql = query.sql();
    // Noted before it runs, so a statement that fails is in the log as well.
    this.log.push(sql);
    const inflated = query.inflateResult(this.sqlite.prepare(sql).all() as Row[]);
    return format ? query.formatResult(inflated) : inflated;
  }

  /** Stores models of one class, and gives the change record that tells of it. */
  persist(...models: readonly Model[]): ChangeRecord {
    return this.change('persist', models);
  }

  unpersist(...models: readonly Model[]): ChangeRecord {
    return this.change('unpersist', models);
  }

  close(): void {
    this.sqlite.close();
    // Comes after the closing, since some systems refuse to delete open files. It takes the files
    // of the write-ahead log along.
    if (this.isOwnDirectory) rmSync(this.directory, { recursive: true });
  }

  private change(type: 'persist' | 'unpersist', models: readonly Model[]): ChangeRecord {
    // At least one model is required, as the first one decides the class for all; an empty list
    // throws here.
    const { ctor } = models[0]!;
    // Subclasses that share a table are stored under the class that owns it, and the change record
    // bears that name too.
    const klass = ctor.SubclassesUseModelTable ?? ctor;
    const build = type === 'persist' ? buildPersistStatements : buildUnpersistStatements;
    const change = build(
      klass,
      models.map(model => model.toJSON()),
    );
    // Either all statements take effect or none: an exception rolls them back. `transaction`
    // merely wraps the function, so the call at the end is what runs it.
    this.sqlite.transaction(() => {
      let last = { sql: '', prepared: null as Database.Statement | null };
      for (const { sql, values } of change.statements) {
        // Prepares again when the text changes. For the statements A, A, B that makes two
        // preparations instead of three.
        if (sql !== last.sql) last = { sql, prepared: this.sqlite.prepare(sql) };
        last.prepared!.run(values);
      }
    })();
    return { type, objectClass: klass.name, objects: change.models };
  }
}
