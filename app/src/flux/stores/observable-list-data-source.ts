import type { Observable, Subscription } from 'rxjs';
import {
  ListDataSource,
  type RetainedRange,
  type RowValues,
} from '../../components/list-data-source';
import type { Model } from '../models/model';
import type { QueryResultSet } from '../models/query-result-set';

/** What its listeners are told. */
export interface ResultSetChange<M extends Model = Model> {
  readonly previous: QueryResultSet<M> | null;
  readonly next: QueryResultSet<M>;
}

/** The rows of a live query, of which only those around the visible ones are held. */
export class ObservableListDataSource<M extends Model = Model> extends ListDataSource<M> {
  private resultSet: QueryResultSet<M> | null = null;
  /** Grows while the person scrolls down: nobody counts all rows of a large mailbox. */
  private countEstimate = -1;
  private desiredLast: number | undefined;
  private subscription: Subscription | undefined;

  /** @param retainRange tells the live query which rows to load */
  constructor(
    private readonly resultSets: Observable<QueryResultSet<M>>,
    private readonly retainRange: (range: RetainedRange) => void,
  ) {
    super();
  }

  override setRetainedRange(range: RetainedRange): void {
    this.desiredLast = range.end;
    this.retainRange(range);
    this.subscription ??= this.resultSets.subscribe(resultSet => this.replace(resultSet));
  }

  override count(): number {
    return this.countEstimate;
  }

  override loaded(): boolean {
    return this.resultSet !== null;
  }

  override empty(): boolean {
    return this.resultSet?.empty() ?? true;
  }

  override get(offset: number): M | null | undefined {
    return this.resultSet ? this.resultSet.modelAtOffset(offset) : null;
  }

  override getById(id: string): M | null {
    return this.resultSet?.modelWithId(id) ?? null;
  }

  override indexOfId(id: string): number {
    return id && this.resultSet ? this.resultSet.offsetOfId(id) : -1;
  }

  override itemsCurrentlyInViewMatching(matches: (item: M) => boolean): M[] {
    return this.resultSet?.models().filter(item => item && matches(item)) ?? [];
  }

  override async firstItems(count: number, where?: RowValues): Promise<readonly M[]> {
    const query = this.resultSet?.query()?.clone().where(where);
    return query ? ((await query.offset(0).limit(count)) as unknown as readonly M[]) : [];
  }

  override cleanup(): void {
    this.subscription?.unsubscribe();
    super.cleanup();
  }

  /** Whether there may be more rows behind these: there are as many as were asked for. */
  protected mayGoOn(resultSet: QueryResultSet<M>): boolean {
    const { end } = resultSet.range();
    // Live queries read more than the list wants, up to the end of their own range.
    return end === this.desiredLast || end === resultSet.query()?.range().end;
  }

  private replace(next: QueryResultSet<M>): void {
    const { end } = next.range();
    this.countEstimate = this.mayGoOn(next) ? Math.max(this.countEstimate, end) : end;
    const previous = this.resultSet;
    this.resultSet = next;
    const query = next.query();
    if (query) this.selection.removeItemsNotMatching(query.matchers());
    this.trigger({ previous, next } satisfies ResultSetChange<M>);
  }
}
