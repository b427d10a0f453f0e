import { QuenbyStore } from '../../global/quenby-store';
import { isBrowser } from '../../platform/current-platform';
import { askHost, type StatementRun } from '../../platform/host-requests';
import { ipcBridge } from '../../platform/ipc';
import { openReplica, type BrowserDatabase } from '../../services/browser-database';
import { replaceWhenDamaged } from '../../services/replica/damaged-replica';
import { ensureBrowserSchema } from '../../services/browser-schema';
import { DAMAGED_DATABASE } from '../../utils/damaged-database';
import type { Model, ModelClass } from '../models/model';
import { ModelQuery, type Predicates, type QueryDatabase, type Row } from '../models/query';
import type { DatabaseChangeRecord } from './database-change-record';
import { FirstAnswers } from './database/first-answers';
import { logBackgroundQuery, logLocalQuery } from './database/query-log';

/** Rows for a text that begins with "SELECT"; else what the statement did. */
type RawResult = readonly Row[] | StatementRun;

/**
 * The window's way to the local copy of all mail. It only reads: who wants to change mail queues a
 * task for the sync engine. Its listeners hear of every change, in the order in which they happened.
 */
class LocalDatabase extends QuenbyStore<[record: DatabaseChangeRecord]> implements QueryDatabase {
  _open = false;
  /** Only in the browser build. */
  _webDb?: BrowserDatabase;
  /** Fails when the browser build cannot have a replica at all. */
  readonly opening: Promise<void>;
  private waiting: (() => void)[] = [];
  private readonly firstAnswers =
    window.quenbyFirstAnswers && new FirstAnswers(window.quenbyFirstAnswers);

  constructor() {
    super();
    this.setupEmitter();
    this.opening = AppEnv.inSpecMode() ? Promise.resolve() : this.open();
  }

  find<M extends Model>(klass: ModelClass<M>, id: string): ModelQuery<M, M | null> {
    const query = this.queryFor('find', klass, []);
    if (typeof id !== 'string') {
      throw new Error(
        'DatabaseStore::find - You must provide a string id. You may have intended to use findBy.',
      );
    }
    return query.where({ id }).one();
  }

  findBy<M extends Model>(
    klass: ModelClass<M>,
    predicates: Predicates = [],
  ): ModelQuery<M, M | null> {
    return this.queryFor('findBy', klass, predicates).one();
  }

  findAll<M extends Model>(klass: ModelClass<M>, predicates: Predicates = []): ModelQuery<M> {
    return this.queryFor('findAll', klass, predicates);
  }

  count<M extends Model>(klass: ModelClass<M>, predicates: Predicates = []): ModelQuery<M, number> {
    return this.queryFor('count', klass, predicates).count();
  }

  /** Puts the models in the place of their ids. Ids that name nothing any more are left out. */
  modelify<M extends Model>(
    klass: ModelClass<M>,
    modelsOrIds: readonly (M | string)[],
  ): Promise<readonly M[]> {
    if (!Array.isArray(modelsOrIds)) return Promise.resolve([]);
    const ids: string[] = [];
    for (const item of modelsOrIds) {
      if (typeof item === 'string') ids.push(item);
      else if (!(item instanceof klass)) {
        throw new Error(`modelify: Not sure how to convert ${item} into a ${klass.name}`);
      }
    }
    if (ids.length === 0) return Promise.resolve(modelsOrIds as readonly M[]);

    const query = this.findAll(klass).where({ id: ids }).markNotBackgroundable();
    return query.then(found => {
      const models = new Map(found.map(model => [model.id, model]));
      return modelsOrIds.flatMap(item =>
        typeof item === 'string' ? (models.get(item) ?? []) : item,
      );
    });
  }

  async run(query: ModelQuery<any, any>, { format } = { format: true }): Promise<unknown> {
    const rows = await this._query(query.sql(), [], query.isBackground());
    const result = query.inflateResult(rows as readonly Row[] | null);
    return format ? query.formatResult(result) : result;
  }

  /** Resolves with null when the database turned out to be damaged: the program then starts anew. */
  _query(
    sql: string,
    values: readonly unknown[] = [],
    isBackground = false,
  ): Promise<RawResult | null> {
    const execute = () => this.execute(sql, values.map(storedValue), isBackground);
    if (this._open) return execute();
    // The file's reader takes them in their order. Should it not have come up, the next one is asked.
    if (!isBrowser()) return execute().catch(() => this.opening.then(execute));
    return new Promise((resolve, reject) => {
      this.waiting.push(() => this._query(sql, values, isBackground).then(resolve, reject));
    });
  }

  override trigger(record: DatabaseChangeRecord): boolean {
    this.firstAnswers?.forget();
    return super.trigger(record);
  }

  inTransaction(): never {
    throw new Error('The client-side database connection no longer permits writes');
  }

  /** Has the program start anew without the database, which the sync engines then build again. */
  handleUnrecoverableDatabaseError(
    error = new Error('Manually called handleUnrecoverableDatabaseError'),
  ): void {
    AppEnv.errorLogger.reportError(error);
    if (isBrowser()) throw error;
    ipcBridge.send('command', 'application:reset-database', { errorMessage: String(error) });
  }

  private async open(): Promise<void> {
    if (isBrowser()) await this.openReplica();
    else await this.openFile();
    this._open = true;
    for (const query of this.waiting.splice(0)) query();
    this._emitter!.emit('ready');
  }

  private async openFile(): Promise<void> {
    try {
      // Searches of the main window would otherwise start cold each time.
      await askHost('database:open', { keepsBackgroundReader: AppEnv.isMainWindow() });
    } catch (error) {
      const isDamaged = DAMAGED_DATABASE.test((error as Error).message);
      if (isDamaged) this.handleUnrecoverableDatabaseError(error as Error);
      else AppEnv.reportError(error); // later queries try again
    }
  }

  private async openReplica(): Promise<void> {
    const replica = await openReplica();
    void replaceWhenDamaged(replica);
    await ensureBrowserSchema(replica);
    this._webDb = replica;
  }

  private async execute(
    sql: string,
    values: readonly unknown[],
    isBackground: boolean,
  ): Promise<RawResult | null> {
    const begin = performance.now();
    if (this._webDb) {
      const rows = await rowsOfReplica(this._webDb, sql, values);
      const milliseconds = performance.now() - begin;
      logLocalQuery(sql, { milliseconds, inStatement: milliseconds });
      return rows;
    }
    try {
      const ask = () => askHost('database:query', sql, values, isBackground);
      const mayBeKnown = !isBackground && values.length === 0;
      const known = mayBeKnown ? this.firstAnswers?.take(sql) : undefined;
      const answer = await (known?.catch(ask) ?? ask());
      const { result, milliseconds: inStatement, plan } = answer;
      const log = isBackground ? logBackgroundQuery : logLocalQuery;
      log(sql, { milliseconds: performance.now() - begin, inStatement, plan });
      return result as RawResult;
    } catch (error) {
      // The reason stands last: a search for these words must not look like it.
      if (!/database disk image is malformed$/i.test((error as Error).message)) throw error;
      this.handleUnrecoverableDatabaseError(error as Error);
      return null;
    }
  }

  private queryFor<M extends Model>(
    operation: string,
    klass: ModelClass<M>,
    predicates: Predicates,
  ): ModelQuery<M> {
    if (!klass) throw new Error(`DatabaseStore::${operation} - You must provide a class`);
    return new ModelQuery(klass, this).where(predicates);
  }
}

async function rowsOfReplica(replica: BrowserDatabase, sql: string, values: readonly unknown[]) {
  if (sql.startsWith('SELECT')) return replica.all(sql, values);
  await replica.run(sql, values);
  return [];
}

/** SQLite knows neither booleans nor absent values. */
function storedValue(value: unknown): unknown {
  if (value === undefined) return null;
  return typeof value === 'boolean' ? Number(value) : value;
}

export const DatabaseStore = new LocalDatabase();
