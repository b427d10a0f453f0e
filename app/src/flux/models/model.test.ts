import { beforeAll, describe, expect, it } from 'vitest';
import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';
import { ModelWithMetadata } from './model-with-metadata';
import { PluginMetadata } from './plugin-metadata';
import { convertToModel, modelTypesReviver } from './utils/model-json';

const attributes = {
  ...ModelWithMetadata.attributes,
  subject: Attributes.String<string | null>({ modelKey: 'subject', jsonKey: 'subj' }),
};
interface Letter extends MembersOf<typeof attributes> {}
class Letter extends ModelWithMetadata {
  static override attributes = attributes;
}

beforeAll(() => DatabaseObjectRegistry.register('Letter', () => Letter));

describe('a model', () => {
  it('takes data by model key, and its JSON form by JSON key', () => {
    const data = { id: 'a', aid: 'b', accountId: 'c', other: 1 };
    expect(new Model(data)).toMatchObject({ id: 'a', accountId: 'c' });
    expect(new Model({ ...data, __cls: 'Model' })).toMatchObject({ id: 'a', accountId: 'b' });
  });

  it('writes null, but not what is absent, in the order of its table', () => {
    const letter = new Letter({ subject: null, id: 'a' });
    expect(JSON.stringify(letter)).toBe('{"id":"a","metadata":[],"subj":null,"__cls":"Letter"}');
  });

  it('keeps the members that a JSON form does not name', () => {
    const letter = new Letter({ id: 'a', subject: 'Hi' }).fromJSON({ subj: null, aid: 'b' });
    expect(letter).toMatchObject({ id: 'a', accountId: 'b', subject: null });
  });

  it('clones into an equal object of its own', () => {
    const letter = new Letter({ id: 'a' }).directlyAttachMetadata('plugin', { a: 1 });
    const copy = letter.clone();
    expect(copy).toStrictEqual(letter);
    copy.directlyAttachMetadata('plugin', { a: 2 });
    expect(letter.metadataForPluginId('plugin')).toEqual({ a: 1 });
  });

  it('matches when every condition holds', () => {
    const { id } = Model.attributes;
    const model = new Model({ id: 'a' });
    expect(model.matches([])).toBe(true);
    expect(model.matches([id.equal('a'), id.not('a')])).toBe(false);
    expect(model.matches(undefined as never)).toBe(false);
  });
});

describe('plug-in metadata', () => {
  it('is kept per plug-in, its expiration in whole seconds', () => {
    const letter = new Letter();
    const before = letter.pluginMetadata;
    letter.directlyAttachMetadata('snooze', { expiration: new Date(10_500) });
    letter.directlyAttachMetadata('snooze', { expiration: 20_500, why: 'later' });

    expect(before).toEqual([]);
    expect(letter.metadataObjectForPluginId('snooze')).toMatchObject({
      version: 2,
      value: { expiration: 21, why: 'later' },
    });
    expect(letter.metadataForPluginId('snooze')).toEqual({
      expiration: new Date(21_000),
      why: 'later',
    });
    expect(letter.directlyAttachMetadata('snooze', null).metadataForPluginId('snooze')).toBeNull();
    expect(() => letter.metadataForPluginId(5 as never)).toThrow(
      "Invalid pluginId. Must be a valid string: '5'",
    );
  });

  it('reads its version from a JSON form only', () => {
    const json = { pluginId: 'snooze', v: 3 };
    const metadata = [json, { ...json, __cls: 'PluginMetadata' }];
    const letter = new Letter({ metadata, __cls: 'Letter' });
    expect(letter.pluginMetadata.map(({ version }) => version)).toEqual([0, 3]);
  });

  it('goes by the id of its plug-in', () => {
    const metadata = new PluginMetadata({ pluginId: 'snooze' });
    expect(metadata.id).toBe('snooze');
    expect(metadata.toJSON()).toEqual({ pluginId: 'snooze', v: 0, __cls: 'PluginMetadata' });
  });
});

describe('inflating JSON', () => {
  it('makes an object of the class that is named', () => {
    const text = '{"list":[{"id":"a","__cls":"Letter"},{"__cls":"Unknown"}]}';
    expect(JSON.parse(text, modelTypesReviver)).toEqual({
      list: [new Letter({ id: 'a' }), { __cls: 'Unknown' }],
    });
    expect(DatabaseObjectRegistry.deserialize('Letter', '{"id":"a"}')).toBeInstanceOf(Letter);
    expect(convertToModel(null)).toBeNull();
  });

  it.each([
    [{}, 'convertToModel: no __cls found on object.'],
    [{ __cls: 'Unknown' }, 'convertToModel: __cls is not a known class.'],
    [{ __cls: 'constructor' }, 'convertToModel: __cls is not a known class.'],
  ])('refuses %j', (json, message) => {
    expect(() => convertToModel(json)).toThrow(message);
  });

  it('says when a factory gives no class', () => {
    DatabaseObjectRegistry.register('Missing', () => undefined as never);
    expect(() => DatabaseObjectRegistry.deserialize('Missing', { id: 'a' })).toThrow(
      'Unsure of how to inflate {"id":"a"}. Your constructor factory must return a class constructor.',
    );
    DatabaseObjectRegistry.unregister('Missing');
    expect(() => DatabaseObjectRegistry.get('Missing')).toThrow(
      'no class is registered as Missing',
    );
  });
});
