import type { AttributeTable, MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { Matcher } from '../attributes/matcher';
import type { SortOrder } from '../attributes/sort-order';
import type { ModelJSON } from './utils/model-json';

const attributes = {
  id: Attributes.String({ modelKey: 'id', jsonKey: 'id', queryable: true }),
  accountId: Attributes.String({ modelKey: 'accountId', jsonKey: 'aid', queryable: true }),
  version: Attributes.Number({ modelKey: 'version', jsonKey: 'v' }),
};

export interface Model extends MembersOf<typeof attributes> {}

/**
 * The base of every stored object. A class is its name (which is also its table's) and its
 * attribute table, which gives the objects their members and their types:
 *
 *     const attributes = {
 *       ...Model.attributes,
 *       path: Attributes.String({ modelKey: 'path', queryable: true }),
 *     };
 *     export interface Folder extends MembersOf<typeof attributes> {}
 *     export class Folder extends Model {
 *       static override attributes = attributes;
 *     }
 */
export class Model {
  static attributes = attributes;

  /** The order of queries that name none. */
  static naturalSortOrder(): SortOrder | null {
    return null;
  }

  constructor(data?: object) {
    if (!data) return;
    if ((data as ModelJSON).__cls) {
      this.fromJSON(data);
      return;
    }
    const members = data as Record<string, unknown>;
    for (const modelKey of Object.keys(this.ctor.attributes)) {
      if (members[modelKey] !== undefined) this.setMember(modelKey, members[modelKey]);
    }
  }

  /** The object's class: its name, its table and its order. */
  get ctor(): ModelClass<this> {
    return this.constructor as ModelClass<this>;
  }

  fromJSON(json: object): this {
    const values = json as ModelJSON;
    for (const attribute of Object.values(this.ctor.attributes)) {
      const value = values[attribute.jsonKey];
      if (value !== undefined) this.setMember(attribute.modelKey, attribute.fromJSON(value));
    }
    return this;
  }

  toJSON(): ModelJSON {
    const json: Record<string, unknown> = {};
    for (const [modelKey, attribute] of Object.entries(this.ctor.attributes)) {
      const value = this[modelKey as keyof this];
      if (value !== undefined) json[attribute.jsonKey] = attribute.toJSON(value);
    }
    json.__cls = this.ctor.name;
    return json;
  }

  toString(): string {
    return JSON.stringify(this);
  }

  /** A copy of its own. Only plain JSON values stay shared with it. */
  clone(): this {
    return new this.ctor(this.toJSON());
  }

  /** Whether all conditions hold for this object. */
  matches(criteria: readonly Matcher[]): boolean {
    return Array.isArray(criteria) && criteria.every(matcher => matcher.evaluate(this));
  }

  private setMember(modelKey: string, value: unknown): void {
    (this as Record<string, unknown>)[modelKey] = value;
  }
}

/** A class of stored objects. */
export interface ModelClass<M extends Model = Model> {
  new (data?: object): M;
  readonly name: string;
  readonly attributes: AttributeTable;
  naturalSortOrder(): SortOrder | null;
  /** The class whose table holds the objects of this one, when that is another. */
  readonly SubclassesUseModelTable?: ModelClass;
}
