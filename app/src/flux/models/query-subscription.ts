import { ExponentialBackoffScheduler } from '../../utils/backoff-scheduler';
import type { Attribute } from '../attributes/attribute';
import { Model } from './model';
import { MutableQueryResultSet } from './mutable-query-result-set';
import type { ModelQuery } from './query';
import { QueryRange } from './query-range';

/** What changed in the database, as the database store tells it. */
export interface ChangeRecord {
  readonly type: string;
  /** The class that names the objects' table. */
  readonly objectClass: string;
  readonly objects: readonly Model[];
}

export interface QuerySubscriptionOptions<M extends Model = Model> {
  /** The first rows, when the caller knows them already: then nothing is read. */
  readonly initialModels?: readonly M[];
  /** Callbacks get frozen result sets instead of models. */
  readonly emitResultSet?: boolean;
  /** Every read but the first runs beside the window's work. */
  readonly updateOnSeparateThread?: boolean;
}

type Callback<Result> = (result: Result) => void;

/** Whoever reads the list after that sees such a row again: its task may never be performed. */
const LONGEST_REMOVAL_MS = 10_000;

/**
 * A live query: it reads its result once, and from then on folds every change of the database into
 * it, in memory where that is enough to tell the outcome.
 */
export class QuerySubscription<M extends Model = Model, Result = M[]> {
  protected _query: ModelQuery<M, any> | null;
  protected _set: MutableQueryResultSet<M> | null = null;
  private readonly _options: QuerySubscriptionOptions<M>;
  private _callbacks: Callback<Result>[] = [];
  private _lastResult: Result | undefined;
  private _updateInFlight = false;
  /** Rows have moved, and no read since has shown where to. */
  private _mustRefetchEntireRange = false;
  private _queuedChangeRecords: ChangeRecord[] = [];
  /** Answers to reads that were begun under an older version come too late. */
  private _queryVersion = 1;
  private readonly _retries = new ExponentialBackoffScheduler({ jitter: false });
  /** What left the list before we heard of its change in the database, and when. */
  private readonly _goneEarly = new Map<string, number>();
  /** Goes with the others of the same change: each by itself would move all that follow. */
  private readonly _leaving = new Set<string>();

  constructor(query: ModelQuery<M, any> | null = null, options: QuerySubscriptionOptions<M> = {}) {
    this._query = query;
    this._options = options;
    if (!query) return;
    if (query.isCount()) {
      throw new Error('QuerySubscription::constructor - You cannot listen to count queries.');
    }
    query.finalize();

    const { initialModels } = options;
    if (initialModels) {
      this._set = new MutableQueryResultSet<M>();
      this._set.addModelsInRange(
        initialModels,
        new QueryRange({ offset: 0, limit: initialModels.length }),
      );
      this._createResultAndTrigger();
    } else {
      void this.update();
    }
  }

  query(): ModelQuery<M, any> | null {
    return this._query;
  }

  /** For whoever asks the database for more than is held: without what was just moved away. */
  queryOfRemaining(): ModelQuery<M, any> | null {
    return this._query && this.withoutThoseLeaving(this._query);
  }

  addCallback(callback: Callback<Result>): void {
    if (typeof callback !== 'function') {
      throw new Error(
        `QuerySubscription:addCallback - expects a function, received ${String(callback)}`,
      );
    }
    this._callbacks.push(callback);
    if (this._lastResult !== undefined) this.call(callback, this._lastResult);
  }

  hasCallback(callback: Callback<Result>): boolean {
    return this._callbacks.includes(callback);
  }

  removeCallback(callback: Callback<Result>): void {
    if (typeof callback !== 'function') {
      throw new Error(
        `QuerySubscription:removeCallback - expects a function, received ${String(callback)}`,
      );
    }
    this._callbacks = this._callbacks.filter(other => other !== callback);
    if (this.callbackCount() === 0) this.onLastCallbackRemoved();
  }

  callbackCount(): number {
    return this._callbacks.length;
  }

  callbacks(): readonly Callback<Result>[] {
    return this._callbacks;
  }

  /** Subclasses end here what they have started. */
  onLastCallbackRemoved(): void {}

  applyChangeRecord(record: ChangeRecord): void {
    if (record.objectClass !== this._query?.objectClass() || record.objects.length === 0) return;
    this._queuedChangeRecords.push(record);
    if (!this._updateInFlight) this._processChangeRecords();
  }

  /**
   * Drops rows that a task moves out, before the sync engine has done anything. The next change that
   * names one of them counts again, and brings the row back if the task has failed.
   */
  optimisticallyRemoveItemsById(ids: readonly string[]): void {
    const set = this._set;
    const removed = new Set(ids.filter(id => (set?.offsetOfId(id) ?? -1) !== -1));
    if (!set || removed.size === 0) return;
    set.removeIds(removed);
    // Of thousands that leave together the list holds some, and others would come up in their place.
    for (const id of ids) this._goneEarly.set(id, performance.now());
    this.cancelPendingUpdate();
    this._mustRefetchEntireRange = true;
    this._createResultAndTrigger();
    // What lies below the range moves up.
    void this.update();
  }

  /** Whether rows are missing that are being read. */
  hasGap(): boolean {
    return this._mustRefetchEntireRange;
  }

  cancelPendingUpdate(): void {
    this._queryVersion += 1;
    this._updateInFlight = false;
  }

  /** Forgets what it holds, for a window that has missed changes. */
  readAgain(): void {
    this.cancelPendingUpdate();
    this.forget();
    void this.update();
  }

  /** Reads what the query's range holds and the set does not, or the whole range again. */
  async update({ mustRefetchEntireRange = false } = {}): Promise<void> {
    if (!this._query) return;
    this._updateInFlight = true;
    // A read that was cancelled still leaves this to do, or new mail would be missing from the list.
    this._mustRefetchEntireRange ||= mustRefetchEntireRange;
    const version = this._queryVersion;
    const desired = this._query.range();
    const current = this._set?.range();

    if (current && !desired.isInfinite() && !this._mustRefetchEntireRange) {
      const missing = QueryRange.rangesBySubtracting(desired, current);
      const range = missing.length === 1 ? missing[0]! : desired;
      await this._fetchRange(range, { version, fetchEntireModels: true });
    } else {
      // The models that are already held serve again: then the ids tell enough.
      const fetchEntireModels = !this._set?.modelCacheCount();
      await this._fetchRange(desired, { version, fetchEntireModels });
    }
  }

  protected forget(): void {
    this._set = null;
    this._goneEarly.clear();
  }

  /** Makes the result and hands it out. Subclasses may add to it, calling this first. */
  protected _createResultAndTrigger(): void {
    const query = this._query!;
    const set = this._set!;
    if (!set.isComplete()) {
      console.warn('QuerySubscription: Applied all changes and result set is missing models.');
    } else if (hasRepeatedIds(set)) {
      console.warn('QuerySubscription: Applied all changes and result set contains duplicate IDs.');
    }

    let result: unknown;
    if (this._options.emitResultSet) {
      set.setQuery(this.withoutThoseLeaving(query));
      result = set.immutableClone();
    } else {
      result = query.formatResult(set.models());
    }
    this._lastResult = result as Result;

    // Before the callbacks: one of them may begin the next update, which must stay in flight.
    const wasInFlight = this._updateInFlight;
    this._updateInFlight = false;
    for (const callback of [...this._callbacks]) this.call(callback, this._lastResult);
    if (wasInFlight && !this._updateInFlight) this._processChangeRecords();
  }

  private async _fetchRange(
    range: QueryRange,
    { version, fetchEntireModels }: { version: number; fetchEntireModels: boolean },
  ): Promise<void> {
    const query = this._query!;
    const isOutdated = () => version !== this._queryVersion;
    try {
      const answer = await this.rangeQuery(query, range, fetchEntireModels).runUnformatted();
      if (isOutdated()) return;

      const rows = (answer ?? []) as readonly unknown[];
      const fetched = range.isInfinite()
        ? range
        : new QueryRange({ offset: range.offset, limit: rows.length });
      // Beside the present one: a row that is taken out meanwhile shows the list without any gap.
      const set = this._set?.range().isContiguousWith(fetched)
        ? this._set.clone()
        : new MutableQueryResultSet<M>();
      if (fetchEntireModels) set.addModelsInRange(rows as readonly M[], range);
      else set.addIdsInRange(rows as readonly string[], range);
      set.clipToRange(query.range());
      if (!range.isEqual(query.range()) && hasRepeatedIds(set)) {
        // Rows have moved since the others were read.
        return this.update({ mustRefetchEntireRange: true });
      }

      const missing = await this._fetchMissingModels(query, set);
      if (isOutdated()) return;
      for (const model of missing) set.updateModel(model);
      for (const id of set.ids().filter(id => !set.modelWithId(id))) {
        // Deleted in the moment of reading. Lists and their observers expect a model in every row.
        set.removeModelAtOffset({ id } as M, set.offsetOfId(id));
        this._goneEarly.set(id, performance.now());
      }
      this._set = set;
      this._mustRefetchEntireRange = false;
      this._retries.reset();
    } catch (error) {
      console.error(`[query-subscription] query failed: ${(error as Error).message}`, query.sql());
      if (isOutdated()) return;
      this._set ??= new MutableQueryResultSet<M>();
      // A sync engine may need the database for long. What seldom changes would stay out of sight.
      setTimeout(() => {
        const isWanted = this._callbacks.length > 0 && !this._updateInFlight;
        if (isWanted && !isOutdated()) void this.update({ mustRefetchEntireRange: true });
      }, this._retries.nextDelay());
    }
    this._createResultAndTrigger();
  }

  private rangeQuery(
    query: ModelQuery<M, any>,
    range: QueryRange,
    fetchEntireModels: boolean,
  ): ModelQuery<M, any> {
    let rangeQuery = this.withoutThoseLeaving(query);
    if (!range.isInfinite())
      rangeQuery = rangeQuery.clone().offset(range.offset).limit(range.limit);
    if (!fetchEntireModels) rangeQuery = rangeQuery.clone().idsOnly();
    if (this._options.updateOnSeparateThread && this._set?.modelCacheCount()) {
      rangeQuery.background();
    }
    return rangeQuery;
  }

  /** The database has them until the sync engine of their account gets to the task. */
  private withoutThoseLeaving(query: ModelQuery<M, any>): ModelQuery<M, any> {
    for (const [id, since] of this._goneEarly) {
      if (performance.now() - since > LONGEST_REMOVAL_MS) this._goneEarly.delete(id);
    }
    const ids = [...this._goneEarly.keys()];
    return ids.length > 0 ? query.clone().where(Model.attributes.id.notIn(ids)) : query;
  }

  private async _fetchMissingModels(
    query: ModelQuery<M, any>,
    set: MutableQueryResultSet<M>,
  ): Promise<readonly M[]> {
    const missing = set.ids().filter(id => !set.modelWithId(id));
    if (missing.length === 0) return [];
    return query.forSameClass().where({ id: missing });
  }

  private _processChangeRecords(): void {
    if (this._queuedChangeRecords.length === 0) return;
    if (!this._set) {
      void this.update();
      return;
    }

    let hasChanged = false;
    let mustRefetch = false;
    // Only the database can search. Asked once: changes come by the thousand.
    const searches = !this._query!.matchersFlattened().every(matcher => matcher.attribute());
    // What is neither held nor matching may still have lain before the range, which moves it.
    const isFirstPage = !this._query!.range().offset;
    for (const { type, objects } of this._queuedChangeRecords) {
      if (type !== 'persist' && type !== 'unpersist') continue;
      for (const object of objects as readonly M[]) {
        // It comes back as it is now, and not with the text that was held.
        if (this._leaving.has(object.id)) this.letLeave();
        const effect = this.applyChange(type, object, searches);
        hasChanged ||= effect !== 'nothing';
        mustRefetch ||= effect === 'refetch' || (effect === 'nothing' && !isFirstPage);
      }
    }
    this._queuedChangeRecords = [];
    this.letLeave();

    if (mustRefetch) void this.update({ mustRefetchEntireRange: true });
    else if (hasChanged) this._createResultAndTrigger();
  }

  private applyChange(
    type: 'persist' | 'unpersist',
    object: M,
    searches: boolean,
  ): 'nothing' | 'in-place' | 'refetch' {
    const wasRemoved = this._goneEarly.delete(object.id);
    const none = wasRemoved ? 'refetch' : 'nothing';
    if (type === 'unpersist') return this.remove(object.id) ? 'refetch' : none;

    const set = this._set!;
    const query = this._query!;
    const isHeld = set.offsetOfId(object.id) !== -1;
    if (searches) {
      if (isHeld) set.updateModel(object);
      return 'refetch';
    }
    if (!object.matches(query.matchers())) {
      return this.remove(object.id) ? 'refetch' : none;
    }
    const held = set.modelWithId(object.id);
    // A row that is new here would stay without the long text that the change leaves out.
    if (held || this.hasIncludedData(object)) set.updateModel(object);
    return !isHeld || wasRemoved || this._itemSortOrderHasChanged(held, object)
      ? 'refetch'
      : 'in-place';
  }

  private hasIncludedData(object: M): boolean {
    const included = this._query!.includedData();
    return included.every(({ modelKey }) => object[modelKey as keyof M] !== undefined);
  }

  private _itemSortOrderHasChanged(old: M | undefined, current: M): boolean {
    if (!old) return true;
    return this._query!.orderSortDescriptors().some(order => {
      const before = memberOf(old, order.attribute());
      const after = memberOf(current, order.attribute());
      return before === undefined || after === undefined || before < after || before > after;
    });
  }

  /** Whether it had a place. A model can also be held without one. */
  private remove(id: string): boolean {
    this._leaving.add(id);
    return this._set!.offsetOfId(id) !== -1;
  }

  private letLeave(): void {
    const held = [...this._leaving].filter(
      id => this._set!.offsetOfId(id) !== -1 || this._set!.modelWithId(id),
    );
    if (held.length > 0) this._set!.removeIds(new Set(held));
    this._leaving.clear();
  }

  /** One failing view must not keep the others from their news. */
  private call(callback: Callback<Result>, result: Result): void {
    try {
      callback(result);
    } catch (error) {
      console.error('[query-subscription] a callback failed', error);
    }
  }
}

function hasRepeatedIds(set: MutableQueryResultSet<any>): boolean {
  return new Set(set.ids()).size !== set.count();
}

function memberOf(model: Model, attribute: Attribute): number | undefined {
  // Dates compare by their time and texts by their characters: the type only allows it.
  return model[attribute.modelKey as keyof Model] as number | undefined;
}
