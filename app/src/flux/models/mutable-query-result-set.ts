import { AttributeJoinedData } from '../attributes/attribute-joined-data';
import type { Model } from './model';
import type { ModelQuery } from './query';
import type { QueryRange } from './query-range';
import { modelMap, QueryResultSet } from './query-result-set';

/**
 * The result set that a live query changes as rows and changes arrive. Others get frozen copies.
 */
export class MutableQueryResultSet<M extends Model = Model> extends QueryResultSet<M> {
  immutableClone(): QueryResultSet<M> {
    const copy = new QueryResultSet<M>({ ...this, _idToIndexHash: null });
    Object.freeze(copy._ids);
    Object.freeze(copy._modelsHash);
    return copy;
  }

  setQuery(query: ModelQuery<M, any>): void {
    this._query = query.clone().finalize();
  }

  addModelsInRange(models: readonly M[], range: QueryRange): void {
    this.addIdsInRange(
      models.map(model => model.id),
      range,
    );
    for (const model of models) this.updateModel(model);
  }

  /** Puts the ids that were read for a range in their place. They have to touch those held. */
  addIdsInRange(ids: readonly string[], range: QueryRange): void {
    if (range.isInfinite()) {
      // The whole result begins at its first row, so that a page can be laid over it later.
      this.replaceIds(ids, 0);
      return;
    }
    if (this._offset === null) {
      this.replaceIds(ids, range.offset);
      return;
    }

    const start = range.offset ?? 0;
    const end = start + ids.length;
    const heldEnd = this._offset + this._ids.length;
    if (end < this._offset) {
      throw new Error(`addIdsInRange: You can only add adjacent values (${end} < ${this._offset})`);
    }
    if (start > heldEnd) {
      throw new Error(`addIdsInRange: You can only add adjacent values (${start} > ${heldEnd})`);
    }
    const before = this._ids.slice(0, Math.max(0, start - this._offset));
    // A short answer means that the result ends there.
    const isFull = ids.length === range.limit;
    const after = isFull ? this._ids.slice(Math.max(0, end - this._offset)) : [];
    this.replaceIds([...before, ...ids, ...after], Math.min(this._offset, start));
  }

  /** Holds the model from now on, whether or not its id has a place yet. */
  updateModel(model: M | null | undefined): void {
    if (!model) return;
    const held = this._modelsHash[model.id];
    if (held) keepJoinedData(held, model);
    (this._modelsHash as Record<string, M>)[model.id] = model;
  }

  removeModelAtOffset(model: M, offset: number): void {
    const index = offset - this.first;
    this.replaceIds(
      this._ids.filter((_id, i) => i !== index),
      this._offset,
    );
    delete (this._modelsHash as Record<string, M>)[model.id];
  }

  /** At once: one after the other, each would move all that follow. */
  removeIds(ids: ReadonlySet<string>): void {
    this.replaceIds(
      this._ids.filter(id => !ids.has(id)),
      this._offset,
    );
    for (const id of ids) delete (this._modelsHash as Record<string, M>)[id];
  }

  clipToRange(range: QueryRange): void {
    if (range.isInfinite()) return;
    const start = Math.max(range.offset ?? 0, this.first);
    const ids = this._ids.slice(start - this.first, Math.max(0, range.end - this.first));
    this.replaceIds(ids, start > this.first ? start : this._offset);

    const models = modelMap<M>();
    for (const id of ids) {
      const model = this._modelsHash[id];
      if (model) models[id] = model;
    }
    this._modelsHash = models;
  }

  private replaceIds(ids: readonly string[], offset: number | null): void {
    this._ids = ids;
    this._offset = offset;
    this._idToIndexHash = null;
  }
}

/** Changes mostly arrive without long texts: the ones read before stay. */
function keepJoinedData(held: Model, model: Model): void {
  for (const attribute of Object.values(held.ctor.attributes)) {
    if (!(attribute instanceof AttributeJoinedData)) continue;
    const key = attribute.modelKey as keyof Model;
    if (model[key] === undefined) Object.assign(model, { [key]: held[key] });
  }
}
