/*
 * Checks how attributes read and write JSON, which matchers they build and which of them need a
 * column. The attributes declared at the top share the model key 'it', which is why that word
 * turns up in the expected error messages. The cases call the attributes directly, so no database
 * is involved.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { Model } from '../models/model';
import { Attributes } from './attributes';

/**
 * Two unrelated models: Box plays the item of the wrong class and the owner of a join table.
 */
class Folder extends Model {}
class Box extends Model {}

const modelKey = 'it';
const number = Attributes.Number({ modelKey, queryable: true });
const text = Attributes.String({ modelKey, queryable: true });
const flag = Attributes.Boolean({ modelKey, queryable: true });
const date = Attributes.DateTime({ modelKey, queryable: true });
const folders = Attributes.Collection({ modelKey, itemClass: Folder, queryable: true });
/**
 * Without an item class the list holds plain ids, which are read as they stand.
 */
const ids = Attributes.Collection({ modelKey });
const folder = Attributes.Obj({ modelKey, itemClass: Folder });

afterEach(() => void vi.restoreAllMocks());

describe('reading JSON', () => {
  it.each([
    [number, null, 0],
    [number, '12', 12],
    [number, 'abc', null],
    [number, true, 1],
    [text, 0, '0'],
    [text, false, null],
    [text, null, null],
    [flag, '1', true],
    [flag, 2, true],
    [flag, 'true', true],
    [flag, 'false', false],
    [flag, '0', false],
    [flag, null, false],
    [date, 1.5, new Date(1500)],
    [date, null, null],
    [folders, null, []],
    [folders, {}, []],
    [folders, [{ id: 'a' }], [new Folder({ id: 'a' })]],
    [ids, ['a', 'b'], ['a', 'b']],
    [folder, { id: 'a', aid: 'b', __cls: 'Folder' }, new Folder({ id: 'a', accountId: 'b' })],
    [folder, null, null],
  ])('%o reads %j as %j', (attribute, json, value) => {
    // toStrictEqual compares classes too, so a plain object in place of a Folder would fail.
    expect(attribute.fromJSON(json)).toStrictEqual(value);
  });

  it('reads a boolean column by its number', () => {
    expect([1, 0, null].map(column => flag.fromColumn(column))).toEqual([true, false, false]);
  });
});

describe('writing JSON', () => {
  it('gives dates in seconds, models in their own form, and plain values as they are', () => {
    const plain = { any: 'thing' };
    // 1,000,123 milliseconds are 1000.123 seconds: the fraction keeps the milliseconds.
    expect(date.toJSON(new Date(1_000_123))).toBe(1000.123);
    expect(date.toJSON(null)).toBeNull();
    expect(folders.toJSON(null)).toEqual([]);
    expect(folders.toJSON([new Folder({ id: 'a' })])).toEqual([{ id: 'a', __cls: 'Folder' }]);
    expect(folder.toJSON(new Folder({ id: 'a' }))).toEqual({ id: 'a', __cls: 'Folder' });
    // toBe asks for the same object, because a value without a toJSON method is passed on
    // uncopied.
    expect(folder.toJSON(plain)).toBe(plain);
  });

  it.each([
    [date, 5, 'Attempting to toJSON AttributeDateTime which is not a date: it = 5'],
    [folders, 'a', 'AttributeCollection::toJSON: it is not an array.'],
    [folders, [{}], 'Value `[object Object]` in it is not an Folder'],
    [folders, [new Box()], 'in it is not an Folder'],
  ])('refuses a value of another kind', (attribute, value, message) => {
    // toThrow looks for a part of the message, so the last case can leave out its beginning.
    expect(() => attribute.toJSON(value)).toThrow(message);
  });
});

describe('operators', () => {
  it('compares with the one value of a list of one', () => {
    expect(text.in(['a'])).toMatchObject({ comparator: '=', val: 'a' });
    expect(text.notIn(['a'])).toMatchObject({ comparator: '!=', val: 'a' });
    expect(text.notIn(['a', 'b'])).toMatchObject({ comparator: 'not in', val: ['a', 'b'] });
  });

  it('warns of a list without values, which finds nothing', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    expect(text.in([])).toMatchObject({ comparator: 'in', val: [] });
    expect(warn).toHaveBeenCalledWith(
      'Attribute::in (it) called with an empty set. You should avoid this useless query!',
    );
  });

  it('refuses what cannot be asked', () => {
    // Not queryable, since that option is false when left out.
    const hidden = Attributes.String({ modelKey });
    const nothing = undefined as never;
    // The value is checked before the attribute, so undefined gives this message even where
    // queries are not allowed.
    expect(() => hidden.equal(nothing)).toThrow('Attribute::equal (it) - you must provide a value');
    expect(() => hidden.like('a')).toThrow(
      'Attribute::like (it) - this field cannot be queried against',
    );
    // A text has a length as well: without the array check, 'a' would pass for a list of one.
    expect(() => text.in('a' as never)).toThrow('Attribute.in: you must pass an array of values.');
    expect(() => Attributes.String({ modelKey, loadFromColumn: true })).toThrow(
      'loadFromColumn requires queryable',
    );
    // Null may be asked for and becomes IS NULL; undefined is what gets refused.
    expect(text.equal(null).val).toBeNull();
    expect(hidden.startsWith('a').comparator).toBe('startsWith');
  });
});

it('keeps the id in the primary key and lists in tables of their own', () => {
  // It is queryable and has a column declaration, but needsColumn() leaves out the JSON key 'id'.
  const id = Attributes.String({ modelKey: 'id', queryable: true });
  const named = Attributes.Collection({ modelKey, itemClass: Folder, joinTableName: 'Elsewhere' });
  expect([id, text, folders].map(attribute => attribute.needsColumn())).toEqual([
    false,
    true,
    false,
  ]);
  // The owner's name comes first, then that of the item class, unless joinTableName replaces both.
  expect(folders.tableNameForJoinAgainst(Box)).toBe('BoxFolder');
  expect(named.tableNameForJoinAgainst(Box)).toBe('Elsewhere');
});
