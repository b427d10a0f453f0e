import { describe, expect, it } from 'vitest';
import './promise-extensions';

it('goes through a list one by one', async () => {
  const log: string[] = [];
  const results = await Promise.each([2, 1], async number => {
    log.push(`begin ${number}`);
    await Promise.delay(number);
    log.push(`end ${number}`);
    return number * 10;
  });
  expect(results).toEqual([20, 10]);
  expect(log).toEqual(['begin 2', 'end 2', 'begin 1', 'end 1']);
});

it('waits for the values of an object, and fails with the first failure', async () => {
  expect(await Promise.props({ a: Promise.resolve(1), b: 2 })).toEqual({ a: 1, b: 2 });
  await expect(Promise.props({ a: 1, b: Promise.reject(new Error('b')) })).rejects.toThrow('b');
});

describe('promisify', () => {
  type Callback = (error: Error | null, ...values: number[]) => void;
  const count = {
    from: 3,
    next(this: { from: number }, by: number, callback: Callback) {
      callback(by > 0 ? null : new Error('backwards'), this.from + by, this.from + 2 * by);
    },
    async already() {
      return 'promise';
    },
  };

  it('turns the callback into a promise', async () => {
    const next = Promise.promisify(count.next, { thisArg: count });
    expect(await next(1)).toBe(4);
    await expect(next(-1)).rejects.toThrow('backwards');
    const all = Promise.promisify(count.next, { thisArg: count, multiArgs: true });
    expect(await all(1)).toEqual([4, 5]);
    expect(await Promise.promisify(count.already)()).toBe('promise');
  });

  it('adds the promised forms to an object once', async () => {
    const target = Promise.promisifyAll(Promise.promisifyAll({ ...count }));
    expect(await target.nextAsync(1)).toBe(4);
    expect(Object.keys(target)).toEqual(['from', 'next', 'already', 'nextAsync', 'alreadyAsync']);
  });
});

it.each([
  ['fulfilled', () => Promise.resolve()],
  ['rejected', () => Promise.reject(new Error('no'))],
  ['pending', () => new Promise(() => {})],
])('tells that a promise is %s', async (state, makePromise) => {
  const promise = makePromise();
  expect(await promise.getState()).toBe(state);
  expect(await promise.isResolved()).toBe(state === 'fulfilled');
  expect(await promise.isRejected()).toBe(state === 'rejected');
});
