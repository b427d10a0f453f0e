import { Emitter } from '../utils/emitter';

/** What one can listen to: a store, or an action. */
export interface Listenable<Args extends any[] = any[]> {
  /** Returns what ends the listening. */
  listen(callback: (...args: Args) => void, bindContext?: object): () => void;
  hasListener?(listenable: Listenable): boolean;
}

export interface Subscription {
  readonly listenable: Listenable;
  stop(): void;
}

/** Far more than any store has: beyond it, somebody forgets to stop listening. */
const MANY_LISTENERS = 250;

/**
 * The base of every store. A store keeps state and tells its listeners when that has changed; it may
 * itself listen to other stores and to actions. `Args` is what its listeners are told.
 */
export class QuenbyStore<Args extends any[] = []> {
  /** Made by whoever needs it first. Subclasses may tell of events of their own here. */
  _emitter?: Emitter;
  private _subscriptions: Subscription[] = [];

  setupEmitter(): void {
    this._emitter ??= new Emitter(MANY_LISTENERS);
  }

  listen(callback: (...args: Args) => void, bindContext: object = this): () => void {
    if (!callback) throw new Error('@listen called with undefined callback');
    this.setupEmitter();
    return this._emitter!.on('trigger', (...args) => callback.apply(bindContext, args as Args));
  }

  /** Tells all listeners before it returns. Whether there were any. */
  trigger(...args: Args): boolean {
    this.setupEmitter();
    return this._emitter!.emit('trigger', ...args);
  }

  listenTo<Told extends any[]>(
    listenable: Listenable<Told>,
    callback: (this: this, ...args: Told) => void,
  ): Subscription {
    const fault = this.validateListening(listenable);
    if (fault) throw fault;
    if (!callback) throw new Error('@listenTo called with no callback');

    const unlisten = listenable.listen(callback, this);
    const subscription: Subscription = {
      listenable,
      stop: () => {
        const index = this._subscriptions.indexOf(subscription);
        if (index === -1) {
          throw new Error('Tried to remove listen already gone from subscriptions list!');
        }
        this._subscriptions.splice(index, 1);
        unlisten();
      },
    };
    this._subscriptions.push(subscription);
    return subscription;
  }

  /** Ends the oldest subscription to it. Whether there was one. */
  stopListeningTo(listenable: Listenable): boolean {
    const subscription = this._subscriptions.find(one => one.listenable === listenable);
    subscription?.stop();
    return subscription !== undefined;
  }

  stopListeningToAll(): void {
    while (this._subscriptions.length > 0) this._subscriptions[0]!.stop();
  }

  /** Whether this store hears of it, directly or by way of other stores. */
  hasListener(listenable: Listenable): boolean {
    return this._subscriptions.some(
      ({ listenable: source }) => source === listenable || source.hasListener?.(listenable),
    );
  }

  /** Why this store cannot listen to it; nothing when it can. */
  validateListening(listenable: Listenable): string | undefined {
    if ((listenable as unknown) === this) return 'Listener is not able to listen to itself';
    if (typeof listenable?.listen !== 'function') {
      console.trace(listenable);
      return `${listenable} is missing a listen method`;
    }
    if (listenable.hasListener?.(this)) {
      return 'Listener cannot listen to this listenable because of circular loop';
    }
    return undefined;
  }
}
