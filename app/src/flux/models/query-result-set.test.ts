/*
 * Checks the windows of ids and models that live queries hand to lists. Most sets come from
 * setOf() and are then added to, clipped or cut. The ids left are compared with those from
 * names(), which numbers each id by its position, so that a row in the wrong place shows at once.
 */
import { describe, expect, it } from 'vitest';
import { Message } from './message';
import { Model } from './model';
import { MutableQueryResultSet } from './mutable-query-result-set';
import { QueryRange } from './query-range';
import { QueryResultSet } from './query-result-set';

const rows = (start: number, end: number) => new QueryRange({ start, end });
const names = (start: number, end: number) =>
  Array.from({ length: end - start }, (_nothing, i) => `id${start + i}`);

function setOf(start: number, end: number): MutableQueryResultSet {
  const set = new MutableQueryResultSet();
  set.addModelsInRange(
    names(start, end).map(id => new Model({ id })),
    rows(start, end),
  );
  return set;
}

describe('adding rows', () => {
  // Each case lays an answer over rows 0 to 149. With 50 of 50 rows answered, the 50 behind them
  // stay; with 30 of 100, the result must end at 50 + 30 = 80, so the rows held from there on go
  // too.
  it.each([
    ['a full answer keeps what lies behind it', rows(50, 100), 50, 150],
    ['a short answer ends the result', rows(50, 150), 30, 80],
    ['rows go on where the others end', rows(150, 200), 50, 200],
  ])('%s', (_case, range, answered, count) => {
    const set = setOf(0, 150);
    set.addIdsInRange(names(range.offset!, range.offset! + answered), range);
    expect(set.ids()).toEqual(names(0, count));
  });

  it('refuses rows that leave a gap, and stays as it was', () => {
    const set = setOf(100, 150);
    expect(() => set.addIdsInRange(names(200, 250), rows(200, 250))).toThrow(
      'addIdsInRange: You can only add adjacent values (200 > 150)',
    );
    expect(() => set.addIdsInRange(names(0, 50), rows(0, 50))).toThrow(
      'addIdsInRange: You can only add adjacent values (50 < 100)',
    );
    expect(set.ids()).toEqual(names(100, 150));
  });

  it('lays a page over a whole result, which begins at 0', () => {
    const set = new MutableQueryResultSet();
    set.addIdsInRange(names(0, 10), QueryRange.infinite());
    // The new row pushes id9 off the page, as five ids replace positions 5 to 9. An infinite range
    // names no offset, so the page finds its place only if the first row counts as 0.
    set.addIdsInRange(['new', ...names(5, 9)], rows(5, 10));
    expect(set.ids()).toEqual([...names(0, 5), 'new', ...names(5, 9)]);
  });
});

describe('looking up', () => {
  const set = setOf(200, 210);

  it('counts positions from the first row of the whole result', () => {
    expect([set.offsetOfId('id200'), set.offsetOfId('id5')]).toEqual([200, -1]);
    expect([set.modelAtOffset(201)?.id, set.modelAtOffset(5)]).toEqual(['id201', undefined]);
    expect(set.modelWithId('constructor')).toBeUndefined();
    expect(() => set.modelAtOffset('id200' as never)).toThrow(
      'QueryResultSet.modelAtOffset() takes a numeric index. Maybe you meant modelWithId()?',
    );
  });

  it('is complete with a model for each id', () => {
    expect(set.isComplete()).toBe(true);
    const bare = QueryResultSet.setByApplyingModels(set, {});
    expect([bare.isComplete(), bare.models().length, bare.models()[0]]).toEqual([
      false,
      10,
      undefined,
    ]);
  });
});

it('drops rows and their models outside a range', () => {
  const set = setOf(0, 300);
  // The id of this model stands in no row; clipping must drop it as well, or the count below would
  // be 101.
  set.updateModel(new Model({ id: 'not placed' }));
  set.clipToRange(rows(100, 200));
  expect([set.ids(), set.range().start, set.modelCacheCount()]).toEqual([
    names(100, 200),
    100,
    100,
  ]);
});

it('keeps a body that was read when a change comes without one', () => {
  const set = new MutableQueryResultSet<Message>();
  const bodyAfter = (data: object) => {
    set.updateModel(new Message({ id: 'a', ...data }));
    return set.modelWithId('a')!.body;
  };
  // The three calls run from left to right on one set: a message without a body keeps the one
  // held, while an explicit null replaces it.
  expect([bodyAfter({ body: 'Hi' }), bodyAfter({}), bodyAfter({ body: null })]).toEqual([
    'Hi',
    'Hi',
    null,
  ]);
});

it('hands out copies that never change', () => {
  const set = setOf(0, 2);
  const copy = set.immutableClone();
  set.removeModelAtOffset(set.modelWithId('id0')!, 0);
  expect(copy.ids()).toEqual(['id0', 'id1']);
  expect(copy.isComplete()).toBe(true);
  // The cast lifts readonly for the type checker alone; at run time the copy's list must refuse
  // the push itself.
  expect(() => (copy.ids() as string[]).push('id2')).toThrow(TypeError);
});
