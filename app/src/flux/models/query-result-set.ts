import type { Model } from './model';
import type { ModelQuery } from './query';
import { QueryRange } from './query-range';

export type ModelsById<M extends Model = Model> = Readonly<Record<string, M>>;

/** What every kind of result set is made of. */
interface Content<M extends Model> {
  readonly _ids: readonly string[];
  readonly _modelsHash: ModelsById<M>;
  readonly _offset: number | null;
  readonly _query: ModelQuery<M, any> | null;
  readonly _idToIndexHash: ReadonlyMap<string, number> | null;
}

/**
 * The result of a live query as lists use it: the ids of one window of rows, in order, and the
 * models for them. Positions count from the first row of the whole result.
 */
export class QueryResultSet<M extends Model = Model> {
  _ids: readonly string[];
  /** A map without prototype: "constructor" must not be found in it. */
  _modelsHash: ModelsById<M>;
  /** The position of the first id; null, which counts as 0, as long as none was named. */
  _offset: number | null;
  _query: ModelQuery<M, any> | null;
  /** Made by the first look-up of an id after a change. */
  _idToIndexHash: ReadonlyMap<string, number> | null;

  static setByApplyingModels<M extends Model>(
    set: QueryResultSet<M>,
    models: ModelsById<M>,
  ): QueryResultSet<M> {
    if (Array.isArray(models)) {
      throw new Error('setByApplyingModels: A hash of models is required.');
    }
    const copy = set.clone();
    copy._modelsHash = models;
    copy._idToIndexHash = null;
    return copy;
  }

  constructor(other?: Content<M>) {
    this._ids = [...(other?._ids ?? [])];
    this._modelsHash = modelMap(other?._modelsHash);
    this._offset = other?._offset ?? null;
    this._query = other?._query ?? null;
    this._idToIndexHash = other?._idToIndexHash ?? null;
  }

  clone(): this {
    return new (this.constructor as new (other: Content<M>) => this)(this);
  }

  range(): QueryRange {
    return new QueryRange({ offset: this._offset, limit: this._ids.length });
  }

  query(): ModelQuery<M, any> | null {
    return this._query;
  }

  /** The rows held, not those of the whole result. */
  count(): number {
    return this._ids.length;
  }

  empty(): boolean {
    return this.count() === 0;
  }

  ids(): readonly string[] {
    return this._ids;
  }

  idAtOffset(offset: number): string | undefined {
    return this._ids[offset - this.first];
  }

  /** An id whose model is not held leaves its place empty. */
  models(): M[] {
    return this._ids.map(id => this._modelsHash[id]!);
  }

  modelCacheCount(): number {
    return Object.keys(this._modelsHash).length;
  }

  modelAtOffset(offset: number): M | undefined {
    if (!Number.isInteger(offset)) {
      throw new Error(
        'QueryResultSet.modelAtOffset() takes a numeric index. Maybe you meant modelWithId()?',
      );
    }
    const id = this.idAtOffset(offset);
    return id === undefined ? undefined : this._modelsHash[id];
  }

  modelWithId(id: string): M | undefined {
    return this._modelsHash[id];
  }

  /** The position of an id, or -1. */
  offsetOfId(id: string): number {
    const index = this.buildIdToIndexHash().get(id);
    return index === undefined ? -1 : index + this.first;
  }

  buildIdToIndexHash(): ReadonlyMap<string, number> {
    this._idToIndexHash ??= new Map(this._ids.map((id, index) => [id, index]));
    return this._idToIndexHash;
  }

  /** Whether there is a model for every id. */
  isComplete(): boolean {
    return this._ids.every(id => this._modelsHash[id]);
  }

  protected get first(): number {
    return this._offset ?? 0;
  }
}

export function modelMap<M extends Model>(models?: ModelsById<M>): Record<string, M> {
  return Object.assign(Object.create(null), models);
}
