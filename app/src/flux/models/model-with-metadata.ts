import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';
import { PluginMetadata, type PluginMetadataValue } from './plugin-metadata';

const attributes = {
  ...Model.attributes,
  pluginMetadata: Attributes.Collection({
    modelKey: 'pluginMetadata',
    jsonKey: 'metadata',
    queryable: true,
    itemClass: PluginMetadata,
    joinOnField: 'pluginId',
    joinTableName: 'ModelPluginMetadata',
  }),
};

export interface ModelWithMetadata extends MembersOf<typeof attributes> {}

/** A stored object on which feature packages keep values of their own, under their plug-in id. */
export class ModelWithMetadata extends Model {
  static override attributes = attributes;

  constructor(data?: object) {
    super(data);
    this.pluginMetadata ||= [];
  }

  /** A copy of the plug-in's value, with `expiration` as a date; none when there is no value. */
  metadataForPluginId<Value extends object = Record<string, any>>(pluginId: string): Value | null {
    const metadata = this.metadataObjectForPluginId(pluginId);
    if (!metadata?.hasValue()) return null;
    const value = JSON.parse(JSON.stringify(metadata.value));
    if (value.expiration) value.expiration = new Date(value.expiration * 1000);
    return value;
  }

  metadataObjectForPluginId(pluginId: string): PluginMetadata | undefined {
    if (typeof pluginId !== 'string') {
      throw new Error(`Invalid pluginId. Must be a valid string: '${pluginId}'`);
    }
    return this.pluginMetadata.find(metadata => metadata.pluginId === pluginId);
  }

  /**
   * Sets the plug-in's value on this object only: a task or the draft's next save has to carry it
   * on. `expiration` is a date or a count of milliseconds.
   */
  directlyAttachMetadata(pluginId: string, metadataValue: object | null | undefined): this {
    // Other holders of the list must not see it change.
    this.pluginMetadata = this.pluginMetadata.map(metadata => metadata.clone());

    let metadata = this.metadataObjectForPluginId(pluginId);
    if (!metadata) {
      metadata = new PluginMetadata({ pluginId, version: 0 });
      this.pluginMetadata.push(metadata);
    }
    const value: PluginMetadataValue = { ...metadataValue };
    if (value.expiration) value.expiration = Math.round(Number(value.expiration) / 1000);
    metadata.value = value;
    metadata.version += 1;
    return this;
  }
}
