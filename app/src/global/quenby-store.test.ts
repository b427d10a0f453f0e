/*
 * Exercises `QuenbyStore` from both sides: as a source that tells its listeners, and as a listener
 * that subscribes to other stores and to actions. Most tests record calls in an array or a mock
 * and compare the whole sequence, so order and missing calls count as much as the content.
 */
import { expect, it, vi } from 'vitest';
import { announcement } from '../flux/announcement';
import { QuenbyStore } from './quenby-store';

class Store extends QuenbyStore<[news: string]> {}

it('tells everybody at once, in the order in which they came', () => {
  const store = new Store();
  const heard: string[] = [];
  expect(store.trigger('nobody listens')).toBe(false);

  store.listen(news => {
    heard.push(`first ${news}`);
    leaveLast();
    store.listen(late => heard.push(`late ${late}`));
    if (news === 'a') store.trigger('b');
  });
  store.listen(news => heard.push(`second ${news}`));
  const leaveLast = store.listen(() => heard.push('last'));
  expect(store.trigger('a')).toBe(true);
  // 'a' reaches `first`, which removes `last`, adds a `late` and triggers 'b' before `second` has
  // heard 'a'. A listener added during a trigger waits for the next one: the `late` from 'a' hears
  // 'b', the one added during 'b' hears nothing.
  expect(heard).toEqual(['first a', 'first b', 'second b', 'late b', 'second a']);
});

it('lets a listener refuse: the others do not hear, the caller does', () => {
  const store = new Store();
  const behind = vi.fn();
  store.listen(() => {
    throw new Error('not like this');
  });
  store.listen(behind);
  expect(() => store.trigger('a')).toThrow('not like this');
  expect(behind).not.toHaveBeenCalled();
});

it('listens to stores and actions until it stops', () => {
  const [store, source] = [new Store(), new Store()];
  const action = announcement<[string]>();
  const heard: unknown[] = [];
  // A `function` and not an arrow, so that `this` is what `listenTo` binds.
  const note = function (this: Store, news: string) {
    heard.push([this === store, news]);
  };
  const first = store.listenTo(source, note);
  store.listenTo(source, note);
  store.listenTo(action, note);
  source.trigger('a');
  first.stop();
  expect(() => first.stop()).toThrow('already gone from subscriptions list');
  source.trigger('b');
  expect([store.stopListeningTo(source), store.stopListeningTo(source)]).toEqual([true, false]);
  action('c');
  store.stopListeningToAll();
  source.trigger('d');
  action('d');
  expect(heard).toEqual(['a', 'a', 'b', 'c'].map(news => [true, news]));
});

it('refuses to listen in circles', () => {
  const [a, b, c] = [new Store(), new Store(), new Store()];
  // Keeps the output quiet for 'a text', the one value here that gets as far as `console.trace`.
  vi.spyOn(console, 'trace').mockReturnValueOnce();
  a.listenTo(b, () => {});
  b.listenTo(c, () => {});
  const faultOf = (listenable: unknown) => c.validateListening(listenable as Store);
  expect(faultOf(a)).toBe('Listener cannot listen to this listenable because of circular loop');
  expect(faultOf(c)).toBe('Listener is not able to listen to itself');
  expect(faultOf('a text')).toBe('a text is missing a listen method');
  expect(() => c.listenTo(a, () => {})).toThrow('circular loop');
});

it('reports a leak of listeners once', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const store = new Store();
  // Two more than the 250 a store allows for, so a warning repeated for each further listener
  // would show.
  for (let i = 0; i < 252; i++) store.listen(() => {});
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});
