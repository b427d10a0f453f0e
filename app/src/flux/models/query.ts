/*
 * Builds a database query step by step, then turns the rows that come back into models, ids or a
 * number. Chained calls collect conditions, orders, a range and flags in private fields, and
 * almost all of them return the same object, so a chain changes one query in place. Asking for the
 * SQL text closes the query, and the calls that check for this throw afterwards. Running or
 * awaiting hands the query to the database. `inflateResult` turns raw rows into values, and
 * `formatResult` then gives those the shape the caller asked for.
 */
import type { Attribute } from '../attributes/attribute';
import { AttributeJoinedData } from '../attributes/attribute-joined-data';
import { Matcher } from '../attributes/matcher';
import { SortOrder } from '../attributes/sort-order';
import type { QueryExpression } from '../../services/search/search-query-ast';
import type { SearchConditionOptions } from '../../services/search/search-query-backend-local';
import type { Model, ModelClass } from './model';
import { QueryRange } from './query-range';
import { attributesFromColumns, statementText, withoutComposites } from './query-statement';
import { convertToModel } from './utils/model-json';

/** A row as the database gives it. */
export type Row = Readonly<Record<string, unknown>>;

/** What runs queries: the window's database store. */
export interface QueryDatabase {
  /** Without `format` the result is what `inflateResult` gives. */
  run(query: ModelQuery<any, any>, options?: { readonly format: boolean }): Promise<unknown>;
}

/** Conditions by model key: a list stands for any of its values. */
export type Predicates = Matcher | readonly Matcher[] | Readonly<Record<string, unknown>>;

/**
 * A question to the local database: the models of one class for which all conditions hold, in an
 * order, within a range. It can be awaited like a promise. Its SQL text is its identity: live lists
 * are shared and compared by it.
 */
export class ModelQuery<M extends Model = Model, Result = M[]> implements PromiseLike<Result> {
  private readonly _klass: ModelClass<M>;
  private _matchers: Matcher[] = [];
  private _orders: SortOrder[] = [];
  private _range = QueryRange.infinite();
  private _includeJoinedData: AttributeJoinedData[] = [];
  private _leftOut: Attribute[] = [];
  private _distinct = false;
  private _returnOne = false;
  private _returnIds = false;
  private _count = false;
  private _background = false;
  private _backgroundable = true;
  /**
   * Set once by `finalize` and not copied by `clone`, which is how a closed query can still be the
   * start of a new one.
   */
  private _finalized = false;

  constructor(
    klass: ModelClass<M>,
    private readonly _database: QueryDatabase,
  ) {
    // When a class names another one in `SubclassesUseModelTable`, the query is about that other
    // class throughout: its attributes, its natural order and the name that `objectClass` gives.
    this._klass = (klass.SubclassesUseModelTable as ModelClass<M> | undefined) ?? klass;
  }

  // What to look for

  where(predicates: Predicates | null | undefined): this {
    // Null, undefined and an empty list add no condition. `{ unread: true, id: ['a', 'b'] }` adds
    // two: `unread` equal to true, and `id` in the list. The checks for a matcher and for a list
    // come first, because both are objects too and would otherwise be read key by key.
    this.assertOpen();
    if (predicates instanceof Matcher) {
      this._matchers.push(predicates);
    } else if (Array.isArray(predicates)) {
      // The whole list is checked before anything is pushed, so a wrong entry leaves the
      // conditions as they were.
      if (!predicates.every(matcher => matcher instanceof Matcher)) {
        throw new Error('You must provide instances of `Matcher`');
      }
      this._matchers.push(...predicates);
    } else if (predicates && typeof predicates === 'object') {
      for (const [key, value] of Object.entries(predicates)) {
        this._matchers.push(this.matcherForKey(key, value));
      }
    }
    return this;
  }

  whereAny(matchers: readonly Matcher[]): this {
    this.assertOpen();
    // The alternatives go in as one `Or` matcher. Pushed one by one they would be separate
    // conditions, and all of them would have to hold.
    this._matchers.push(new Matcher.Or(matchers));
    return this;
  }

  search(text: string): this {
    this.assertOpen();
    this._matchers.push(new Matcher.Search(text));
    return this;
  }

  structuredSearch(searchTree: QueryExpression, options?: SearchConditionOptions): this {
    this.assertOpen();
    this._matchers.push(new Matcher.StructuredSearch(searchTree, options));
    return this;
  }

  distinct(): this {
    this._distinct = true;
    return this;
  }

  // What to return

  include(attribute: AttributeJoinedData<any>): this {
    this.assertOpen();
    if (!(attribute instanceof AttributeJoinedData)) {
      throw new Error('query.include() must be called with a joined data attribute');
    }
    this._includeJoinedData.push(attribute);
    return this;
  }

  includeAll(): this {
    this.assertOpen();
    for (const attribute of this.attributes()) {
      if (attribute instanceof AttributeJoinedData) this.include(attribute);
    }
    return this;
  }

  /** The models come without this member: for long lists that show little of each. */
  without(attribute: Attribute<any>): this {
    this.assertOpen();
    this._leftOut.push(attribute);
    return this;
  }

  includedData(): readonly AttributeJoinedData[] {
    return this._includeJoinedData;
  }

  one(): ModelQuery<M, M | null> {
    this.assertOpen();
    this._returnOne = true;
    // Still the same object: only the static result type changes, as in `count` and `idsOnly`. The
    // flag is read later, by `finalize` and `formatResult`.
    return this as unknown as ModelQuery<M, M | null>;
  }

  count(): ModelQuery<M, number> {
    this.assertOpen();
    this._count = true;
    return this as unknown as ModelQuery<M, number>;
  }

  idsOnly(): ModelQuery<M, string[]> {
    this.assertOpen();
    this._returnIds = true;
    return this as unknown as ModelQuery<M, string[]>;
  }

  // In which order, and how much of it

  order(orders: SortOrder | readonly SortOrder[]): this {
    this.assertOpen();
    this._orders.push(...(orders instanceof SortOrder ? [orders] : orders));
    return this;
  }

  limit(limit: number | null): this {
    this.assertOpen();
    // Null passes, since `Number(null)` is 0.
    if (this._returnOne && Number(limit) > 1) throw new Error('Cannot use limit > 1 with one()');
    // A new range takes the place of the old one and keeps its other half, so `limit` and `offset`
    // can come in either order.
    this._range = new QueryRange({ limit, offset: this._range.offset });
    return this;
  }

  offset(offset: number | null): this {
    this.assertOpen();
    this._range = new QueryRange({ limit: this._range.limit, offset });
    return this;
  }

  /** Whole pages around the rows from `start` to `end`, so that scrolling seldom asks again. */
  page(start: number, end: number, pageSize = 50, pagePadding = 100): this {
    // Rounds down to a multiple of the page size and never goes below zero: with the defaults, a
    // start of 40 gives -60, then -100, then 0.
    const wholePages = (rows: number) => Math.max(0, Math.floor(rows / pageSize) * pageSize);
    // `page(260, 290)` gives offset 150 (from 160) and limit 200 (from 230). `page(275, 299)`
    // gives the same two numbers, so a small scroll leaves the range as it was.
    this.offset(wholePages(start - pagePadding));
    this.limit(wholePages(end - start + 2 * pagePadding));
    return this;
  }

  // Where to run

  /** Runs it beside the window's work: for long searches. */
  background(): this {
    // Where it runs is not part of what `sql` passes on, so this works on a closed query as well.
    if (!this._backgroundable) {
      throw new Error('Queries within transactions cannot be moved to the background.');
    }
    this._background = true;
    return this;
  }

  markNotBackgroundable(): this {
    // Only later calls to `background` are refused.
    this._backgroundable = false;
    return this;
  }

  isBackground(): boolean {
    return this._background;
  }

  // Reading a query

  matchers(): readonly Matcher[] {
    return this._matchers;
  }

  /** The conditions without the composites around them. */
  matchersFlattened(): Matcher[] {
    return withoutComposites(this._matchers);
  }

  matcherValueForModelKey(key: string): unknown {
    // Looks at the top level only, so conditions inside a composite are not found;
    // `matchersFlattened` is there for those. The first match wins, and null means either no such
    // condition or one without a value.
    return this._matchers.find(matcher => matcher.attribute()?.modelKey === key)?.value() ?? null;
  }

  range(): QueryRange {
    return this._range;
  }

  orderSortDescriptors(): readonly SortOrder[] {
    return this._orders;
  }

  objectClass(): string {
    return this._klass.name;
  }

  isCount(): boolean {
    return this._count;
  }

  /** An open copy, to derive another query from. */
  clone(): ModelQuery<M, Result> {
    const copy = new ModelQuery<M, Result>(this._klass, this._database);
    // The lists are copied, so adding to the copy leaves this query alone; the matchers in them
    // are shared. From a closed query the copy also takes what `finalize` filled in, such as the
    // natural order or the limit of 1.
    copy._matchers = [...this._matchers];
    copy._orders = [...this._orders];
    copy._includeJoinedData = [...this._includeJoinedData];
    copy._leftOut = [...this._leftOut];
    copy._range = this._range.clone();
    copy._background = this._background;
    copy._backgroundable = this._backgroundable;
    copy._distinct = this._distinct;
    copy._returnOne = this._returnOne;
    copy._returnIds = this._returnIds;
    copy._count = this._count;
    return copy;
  }

  /** A new query for other models of the same class, which come with the same members. */
  forSameClass(): ModelQuery<M> {
    // Conditions, order, range and flags stay behind; only the class, the joined data and the
    // left-out members go along.
    const query = new ModelQuery<M>(this._klass, this._database);
    query._includeJoinedData = [...this._includeJoinedData];
    query._leftOut = [...this._leftOut];
    return query;
  }

  // Running

  run(): Promise<Result> {
    return this._database.run(this) as Promise<Result>;
  }

  /** The unformatted result: models or ids in a list, or a number. */
  runUnformatted(): Promise<unknown> {
    return this._database.run(this, { format: false });
  }

  then<Next = Result, Failure = never>(
    onResult?: ((result: Result) => Next | PromiseLike<Next>) | null,
    onFailure?: ((error: unknown) => Failure | PromiseLike<Failure>) | null,
  ): Promise<Next | Failure> {
    // Each `await` or `then` runs the query again, for no result is kept here. As the query is a
    // thenable, an async function that returns one resolves to its result and not to the query.
    return this.run().then(onResult, onFailure);
  }

  /** Freezes the query: from now on it is known by its text. */
  finalize(): this {
    if (this._finalized) return this;
    // The natural order is added only when no order was given, and a class may have none.
    if (this._orders.length === 0) {
      const natural = this._klass.naturalSortOrder();
      if (natural) this._orders.push(natural);
    }
    // Has to come before the flag is set, because `limit` refuses a closed query. A limit of 0
    // counts as none here and becomes 1.
    if (this._returnOne && !this._range.limit) this.limit(1);
    // Checked only now because `offset` may be called before `limit`, as `page` does.
    if (this._range.limit === null && this._range.offset !== null) {
      throw new Error('ModelQuery: an offset needs a limit');
    }
    this._finalized = true;
    return this;
  }

  sql(): string {
    // Reading the text closes the query, so that the text cannot change once someone has used it
    // as a key.
    this.finalize();
    return statementText({
      klass: this._klass,
      matchers: this._matchers,
      orders: this._orders,
      range: this._range,
      included: this._includeJoinedData,
      leftOut: this._leftOut,
      isDistinct: this._distinct,
      content: this._count ? 'count' : this._returnIds ? 'ids' : 'models',
    });
  }

  // Results

  inflateResult(rows: readonly Row[] | null | undefined): number | string[] | M[] | null {
    // No result at all stays null, unlike an empty list of rows, which gives an empty list of
    // models or ids.
    if (!rows) return null;
    // A count goes before ids, in the same order as `sql` chooses its content; the two must agree,
    // or the columns read here would not be the ones asked for.
    if (this._count) return Number(rows[0]!.count);
    if (this._returnIds) return rows.map(row => row.id as string);
    try {
      // Worked out once for the whole result and not for each row.
      const fromColumns = attributesFromColumns(this._klass);
      return rows.map(row => this.modelForRow(row, fromColumns));
    } catch (error) {
      // Unreadable JSON in a single row fails the whole result. The SQL goes into the message, and
      // the first error stays available as the cause.
      throw new Error(
        `Query could not parse the database result. Query: ${this.sql()}, Error: ${error}`,
        { cause: error },
      );
    }
  }

  formatResult(inflated: unknown): Result {
    if (this._count) {
      if (typeof inflated !== 'number') throw new Error('Expected query result to be a number.');
      return inflated as Result;
    }
    if (!Array.isArray(inflated)) throw new Error('Expected query result to be an array.');
    // `one()` gives the first model, or null for an empty list. Otherwise the caller gets a fresh
    // array and can sort or cut it without touching the inflated one.
    return (this._returnOne ? (inflated[0] ?? null) : [...inflated]) as Result;
  }

  private modelForRow(row: Row, fromColumns: readonly Attribute[]): M {
    // The JSON in `data` comes first, and values from columns of their own are then laid over it.
    // Joined data goes last, since `deserialize` is handed the model built so far.
    const model = convertToModel<M>(JSON.parse(row.data as string));
    const members = model as Record<string, unknown>;
    for (const attribute of fromColumns) {
      members[attribute.modelKey] = attribute.fromColumn(row[attribute.tableColumn]);
    }
    for (const attribute of this._includeJoinedData) {
      const value = row[attribute.tableColumn];
      // The placeholder marks a row for which there is no joined data, and becomes null here.
      const isMissing = value === AttributeJoinedData.NullPlaceholder;
      members[attribute.modelKey] = attribute.deserialize(model, isMissing ? null : value);
    }
    return model;
  }

  private matcherForKey(key: string, value: unknown): Matcher {
    const { attributes } = this._klass;
    // Only the class's own attributes count: a plain lookup would also find inherited names such
    // as `toString`.
    if (!Object.hasOwn(attributes, key)) {
      throw new Error(
        `Cannot create where clause \`${key}:${value}\`. ${key} is not an attribute of ${this._klass.name}`,
      );
    }
    const attribute = attributes[key]!;
    return Array.isArray(value) ? attribute.in(value) : attribute.equal(value);
  }

  private attributes(): Attribute[] {
    return Object.values(this._klass.attributes);
  }

  private assertOpen(): void {
    if (this._finalized) {
      throw new Error('ModelQuery: You cannot modify a query after calling `then` or `listen`');
    }
  }
}
