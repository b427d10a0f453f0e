import { QuenbyStore } from './quenby-store';

/**
 * Stores that others name already and that nobody has built yet. They can be listened to, and stay
 * silent; everything else fails by its name. Whoever builds one takes it off this list.
 */
export const ReplicaBootstrapStore = missingStore('ReplicaBootstrapStore', {
  getSummaryPhrase: () => null,
});

/** @param members what can be said already without the store */
function missingStore(name: string, members: object = {}): any {
  const silent = Object.assign(new QuenbyStore(), members);
  silent.setupEmitter();
  return new Proxy(silent, {
    get(store, member, receiver) {
      if (typeof member === 'symbol' || member in store)
        return Reflect.get(store, member, receiver);
      throw new Error(`${name} is not available yet`);
    },
  });
}
