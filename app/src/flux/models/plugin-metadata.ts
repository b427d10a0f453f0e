import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';

/** What a plug-in keeps on an object. `expiration` means the same to all: when to look at it again. */
export interface PluginMetadataValue {
  /** Seconds since 1970. */
  expiration?: number | null;
  [key: string]: unknown;
}

const attributes = {
  pluginId: Attributes.String({ modelKey: 'pluginId' }),
  version: Attributes.Number({ modelKey: 'version', jsonKey: 'v' }),
  value: Attributes.Obj<PluginMetadataValue | null>({ modelKey: 'value' }),
};

// The base without its table, which this class replaces instead of adding to it.
const ModelWithoutTable: Omit<typeof Model, 'attributes'> & (new (data?: object) => Model) = Model;

export interface PluginMetadata extends MembersOf<typeof attributes> {}

/** The metadata of one plug-in on one object. */
export class PluginMetadata extends ModelWithoutTable {
  static attributes = attributes;

  constructor(data?: object) {
    super(data);
    this.version ||= 0;
  }

  override get id(): string {
    return this.pluginId;
  }

  override set id(pluginId: string) {
    this.pluginId = pluginId;
  }

  /** An empty value counts as none: that is how a plug-in takes its metadata back. */
  hasValue(): boolean {
    const { value } = this;
    if (value === null || value === undefined) return false;
    return typeof value !== 'object' || Object.keys(value).length > 0;
  }
}
