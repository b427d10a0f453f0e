/** Operations on promises that window code relies on. Loading this module installs them. */

export type PromiseState = 'pending' | 'fulfilled' | 'rejected';

interface PromisifySettings {
  /** The function calls back with several values: the promise gives them as a list. */
  readonly multiArgs?: boolean;
  readonly thisArg?: unknown;
}

type AnyFunction = (...args: any[]) => any;

declare global {
  interface PromiseConstructor {
    /** Calls `fn` on one item after the other, each time waiting for its result. */
    each<Item, Result>(
      items: Iterable<Item>,
      fn: (item: Item) => Result,
    ): Promise<Awaited<Result>[]>;
    delay(ms: number): Promise<void>;
    /** Waits for all values of an object together. */
    props<Values extends object>(
      object: Values,
    ): Promise<{ [Key in keyof Values]: Awaited<Values[Key]> }>;
    /** Turns a function that calls back with an error or values into one that gives a promise. */
    promisify(fn: AnyFunction, settings?: PromisifySettings): (...args: any[]) => Promise<any>;
    /** Adds to each function of an object its promisified form, named with `Async` at the end. */
    promisifyAll<Target extends object>(target: Target): Target & Record<`${string}Async`, any>;
  }
  interface Promise<T> {
    getState(): Promise<PromiseState>;
    isResolved(): Promise<boolean>;
    isRejected(): Promise<boolean>;
  }
}

const MARK = '__isPromisified__';
const PROPERTIES_OF_EVERY_FUNCTION = new Set([
  ...Object.getOwnPropertyNames(function () {}),
  ...Object.getOwnPropertyNames(Function.prototype),
]);

const operations: Pick<
  PromiseConstructor,
  'each' | 'delay' | 'props' | 'promisify' | 'promisifyAll'
> = {
  async each(items, fn) {
    const results = [];
    for (const item of items) results.push(await fn(item));
    return results;
  },

  delay(ms) {
    return new Promise(resolve => setTimeout(resolve, ms));
  },

  async props(object) {
    const entries = Object.entries(object).map(async ([key, value]) => [key, await value]);
    return Object.fromEntries(await Promise.all(entries));
  },

  promisify(fn, { multiArgs = false, thisArg } = {}) {
    return (...args) =>
      new Promise((resolve, reject) => {
        const returned = fn.call(thisArg, ...args, (error: unknown, ...values: unknown[]) => {
          if (error) reject(error);
          else resolve(multiArgs ? values : values[0]);
        });
        if (typeof returned?.then === 'function') resolve(returned);
      });
  },

  promisifyAll<Target extends object>(target: Target) {
    const members = target as Record<string, AnyFunction & { [MARK]?: boolean }>;
    for (const name of Object.getOwnPropertyNames(target)) {
      if (PROPERTIES_OF_EVERY_FUNCTION.has(name)) continue;
      const fn = members[name];
      if (typeof fn !== 'function' || fn[MARK]) continue;
      const asyncForm = Promise.promisify(fn, { thisArg: target });
      members[`${name}Async`] = asyncForm;
      for (const marked of [fn, asyncForm]) Object.defineProperty(marked, MARK, { value: true });
    }
    return target as Target & Record<`${string}Async`, any>;
  },
};

const states: Pick<Promise<unknown>, 'getState' | 'isResolved' | 'isRejected'> &
  ThisType<Promise<unknown>> = {
  getState() {
    const pending = {};
    return Promise.race([this, pending]).then(
      first => (first === pending ? 'pending' : 'fulfilled'),
      () => 'rejected',
    );
  },

  async isResolved() {
    return (await this.getState()) === 'fulfilled';
  },

  async isRejected() {
    return (await this.getState()) === 'rejected';
  },
};

install(Promise, operations);
install(Promise.prototype, states);

/** Hidden from `for ... in`, like the built-in members beside them. */
function install(target: object, members: object): void {
  for (const [name, value] of Object.entries(members)) {
    Object.defineProperty(target, name, { value, writable: true, configurable: true });
  }
}
