import { Observable, map, switchMap } from 'rxjs';
import type {} from '../../global/app-env';
import type { Listenable } from '../../global/quenby-store';
import type { Model } from '../models/model';
import type { ModelQuery } from '../models/query';
import type { QuerySubscription } from '../models/query-subscription';
import { QuerySubscriptionPool } from '../stores/query-subscription-pool';

/** A list from whose items some can be selected. */
export interface SelectableList extends Listenable {
  readonly selection: { items(): Model[] };
}

/** The store itself: at once, and again each time it triggers. */
export function fromStore<Store extends Listenable>(store: Store): Observable<Store> {
  return new Observable(subscriber => {
    const stop = store.listen(() => subscriber.next(store));
    subscriber.next(store);
    return stop;
  });
}

/** The selected items of the list that the store shows at the time. */
export function fromListSelection(
  store: Listenable & { dataSource(): SelectableList },
): Observable<Model[]> {
  return fromStore(store).pipe(
    switchMap(() => fromStore(store.dataSource())),
    map(list => list.selection.items()),
  );
}

/** The setting's value: at once, and after each change. */
export function fromConfig<Value = any>(keyPath: string): Observable<Value> {
  return new Observable(subscriber => {
    const observation = AppEnv.config.observe(keyPath, value => subscriber.next(value));
    return () => observation.dispose();
  });
}

/** What the action is called with first. */
export function fromAction<Value>(action: Listenable<[value: Value, ...rest: any[]]>) {
  return new Observable<Value>(subscriber => action.listen(value => subscriber.next(value)));
}

/** The query's result, whenever it changes. Everybody who asks the same shares one live query. */
export function fromQuery<M extends Model, Result>(
  query: ModelQuery<M, Result>,
): Observable<Result> {
  return new Observable(subscriber =>
    QuerySubscriptionPool.add(query, result => subscriber.next(result)),
  );
}

/** For a live query whose owner pages or replaces it. A later one of the same name takes its place. */
export function fromNamedQuerySubscription<M extends Model, Result>(
  name: string,
  subscription: QuerySubscription<M, Result>,
): Observable<Result> {
  return new Observable(subscriber =>
    QuerySubscriptionPool.addPrivateSubscription(name, subscription, result =>
      subscriber.next(result),
    ),
  );
}
