import { announcement } from '../announcement';
import type { Model, ModelClass } from '../models/model';
import { ModelQuery, type Predicates, type QueryDatabase } from '../models/query';
import type { ChangeRecord } from '../models/query-subscription';

/** The window's way to the local database. It makes the queries; opening the file is still to come. */
class LocalDatabase implements QueryDatabase {
  readonly trigger = announcement<[record: ChangeRecord]>();
  readonly listen = this.trigger.listen;

  findAll<M extends Model>(klass: ModelClass<M>, predicates: Predicates = []): ModelQuery<M> {
    return this.queryFor('findAll', klass, predicates);
  }

  findBy<M extends Model>(
    klass: ModelClass<M>,
    predicates: Predicates = [],
  ): ModelQuery<M, M | null> {
    return this.queryFor('findBy', klass, predicates).one();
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

  count<M extends Model>(klass: ModelClass<M>, predicates: Predicates = []): ModelQuery<M, number> {
    return this.queryFor('count', klass, predicates).count();
  }

  async run(query: ModelQuery<any, any>): Promise<unknown> {
    throw new Error(`DatabaseStore::run - no database is open yet for ${query.sql()}`);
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

export const DatabaseStore = new LocalDatabase();
