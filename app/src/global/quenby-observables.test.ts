/*
 * Subscribes to observables made from stores, actions, list selections and live queries, and
 * checks what they emit and when. `beforeAll` opens an in-process page, fills a database in that
 * page's folder and then imports the observables and `DatabaseStore`, which the tests reach
 * through the variables set there. `follow` gathers emissions in an array that keeps growing, so a
 * test can read it again after each step. Query results are waited for with `eventually`; changes
 * of stores, actions and settings are checked at once.
 */
import { Observable } from 'rxjs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ModelDatabase } from '../../../testing/model-database';
import { PageInProcess, eventually, removePagePrograms } from '../../../testing/page-in-process';
import { announcement } from '../flux/announcement';
import type { Category } from '../flux/models/category';
import { Folder } from '../flux/models/folder';
import { Label } from '../flux/models/label';
import { QuenbyStore } from './quenby-store';

let page: PageInProcess;
let engine: ModelDatabase;
/**
 * `typeof import` is only a type and loads nothing, so the module still first runs where
 * `beforeAll` imports it.
 */
let observables: typeof import('./quenby-observables');
let DatabaseStore: typeof import('../flux/stores/database-store').DatabaseStore;

beforeAll(async () => {
  page = await PageInProcess.open();
  engine = new ModelDatabase(page.folder);
  const path = (name: string) => ({ id: name, accountId: 'ann', path: name });
  engine.persist(
    new Folder({ ...path('INBOX'), role: 'inbox' }),
    ...['[Lists]', 'Zoo', 'apples', 'Banana'].map(name => new Folder(path(name))),
  );
  engine.persist(new Label({ ...path('Important'), role: 'important' }));
  observables = await import('./quenby-observables');
  ({ DatabaseStore } = await import('../flux/stores/database-store'));
});
afterAll(async () => {
  engine.close();
  await page.close();
  await removePagePrograms();
});

/** What an observable has emitted so far, and its end. */
function follow<Value>(observable: Observable<Value>) {
  const values: Value[] = [];
  const subscription = observable.subscribe(value => values.push(value));
  return { values, end: () => subscription.unsubscribe() };
}

it('follows stores at once, and actions when they are called', () => {
  const store = new QuenbyStore<[string]>();
  const action = announcement<[string, number]>();
  const stores = follow(observables.fromStore(store));
  const actions = follow(observables.fromAction(action));
  expect([stores.values, actions.values]).toEqual([[store], []]);
  store.trigger('news');
  action('a', 1);
  stores.end();
  // The store emits itself and not 'news'; the action emits its first argument, so the 1 is
  // dropped.
  expect([stores.values, actions.values]).toEqual([[store, store], ['a']]);
  expect(store.trigger('news')).toBe(false);
  expect(Observable).toHaveProperty('fromStore', observables.fromStore);
});

it('follows the selection of whatever list a store shows', () => {
  const listOf = (...ids: string[]) =>
    Object.assign(new QuenbyStore(), {
      selection: { items: () => ids.map(id => new Folder({ id })) },
    });
  const [first, second] = [listOf('a'), listOf('b', 'c')];
  let shown = first;
  const store = Object.assign(new QuenbyStore(), { dataSource: () => shown });
  const { values, end } = follow(observables.fromListSelection(store));
  first.trigger();
  shown = second;
  store.trigger();
  // `store.trigger()` moved the subscription from `first` to `second`, so `first` has no listener
  // left. The values are 'a' on subscribing, 'a' again from `first.trigger()`, then 'b,c';
  // assigning `shown` emits nothing by itself.
  expect(first.trigger()).toBe(false);
  expect(values.map(items => items.map(({ id }) => id).join())).toEqual(['a', 'a', 'b,c']);
  end();
  expect([store, second].map(one => one.trigger())).toEqual([false, false]);
});

it('gives a second follower of a query the result that is there', async () => {
  const first = follow(observables.fromQuery(DatabaseStore.findAll(Folder)));
  await eventually(() => expect(first.values).toHaveLength(1));
  const second = follow(observables.fromQuery(DatabaseStore.findAll(Folder)));
  // Nothing is awaited in between, so the result has to arrive while `subscribe` is still running.
  expect(second.values).toEqual(first.values);
  first.end();
  second.end();
});

it('sorts the categories as people do, and follows which ones are standard', async () => {
  const { Categories } = observables;
  const names = (categories: Category[] | undefined) => categories?.map(one => one.displayName);
  const user = follow(Categories.user({ id: 'ann' }));
  const standard = follow(Categories.standard(null));
  const ofOthers = follow(Categories.forAccount({ id: 'ben' }));
  const all = [user, standard, ofOthers];
  await eventually(() => expect(all.map(({ values }) => values.length)).toEqual([1, 1, 1]));
  // Sorting by character code would give Banana, Zoo, [Lists], apples. INBOX and Important have a
  // role and are left out here.
  expect(names(user.values[0])).toEqual(['apples', 'Banana', 'Zoo', '[Lists]']);
  expect(names(standard.values[0])).toEqual(['Important', 'Inbox']);
  // An account without categories still emits once, with an empty list.
  expect(ofOthers.values).toEqual([[]]);

  page.config.set('core.workspace.showImportant', false);
  expect(names(standard.values.at(-1))).toEqual(['Inbox']);
  for (const { end } of all) end();
});
