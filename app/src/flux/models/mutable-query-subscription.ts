import type { Model } from './model';
import type { ModelQuery } from './query';
import { QuerySubscription } from './query-subscription';

/** A live query whose owner pages through the result or replaces the question. */
export class MutableQuerySubscription<
  M extends Model = Model,
  Result = M[],
> extends QuerySubscription<M, Result> {
  /** Pages to the rows that a list shows. Bound, so that lists can take it as a plain function. */
  readonly replaceRange = ({ start, end }: { readonly start: number; readonly end: number }) => {
    if (!this._query) return;
    const paged = this._query.clone().page(start, end);
    if (!paged.range().isEqual(this._query.range())) this.replaceQuery(paged);
  };

  /** Of all pages together, where somebody has counted them. */
  totalCount(): number | undefined {
    return undefined;
  }

  replaceQuery(query: ModelQuery<M, any>): void {
    const previous = this._query;
    if (previous?.sql() === query.sql()) return;
    const onlyRangeChanged =
      previous !== null && sqlOfFirstRows(previous) === sqlOfFirstRows(query);

    this.cancelPendingUpdate();
    this._query = query.finalize();
    if (!onlyRangeChanged) this.forget();
    void this.update();
  }
}

function sqlOfFirstRows(query: ModelQuery<any, any>): string {
  return query.clone().offset(0).limit(0).sql();
}
