import { describe, expect, it } from 'vitest';
import { Model } from '../model';
import { deepClone } from './deep-clone';
import { isEqual, isEqualReact } from './equality';

const circle = (name: string) => {
  const object: Record<string, unknown> = { name };
  object.self = object;
  return object;
};

describe('isEqual', () => {
  it.each([
    [0, -0, false],
    [NaN, NaN, true],
    [null, undefined, false],
    ['1', 1, false],
    [new Date(5), new Date(5), true],
    [/a/g, /a/i, false],
    [[1, [2]], [1, [2]], true],
    [{ a: undefined }, { b: undefined }, false],
    [new Set(['a']), new Set(['b']), false],
    [new Model({ id: 'a' }), { id: 'a' }, false],
    [() => 1, () => 1, false],
    [circle('a'), circle('a'), true],
    [circle('a'), circle('b'), false],
  ])('%o and %o: %s', (a, b, result) => {
    expect(isEqual(a, b)).toBe(result);
  });

  it('lets views pass over callbacks and ids, but not over a missing id', () => {
    const props = { id: 1, onClick: () => 1, rows: [{ id: 1 }] };
    expect(isEqualReact(props, { id: 2, onClick: () => 2, rows: [{ id: 2 }] })).toBe(true);
    expect(isEqualReact(props, { onClick: () => 2, rows: [{ id: 2 }] })).toBe(false);
  });
});

it('deepClone copies shared and circular objects, dates and classes', () => {
  const model = new Model({ id: 'a' });
  const source = { list: [model, model], at: new Date(5), run: () => 1, ...circle('a') };
  const copy = deepClone(source);
  expect(copy).toStrictEqual(source);
  expect(copy.list[0]).not.toBe(model);
  expect(copy.list[0]).toBe(copy.list[1]);
  expect(deepClone({ a: { b: 1 } }, (key, value) => (key === 'b' ? 2 : value))).toEqual({
    a: { b: 2 },
  });
});
