import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { Model } from '../models/model';
import type { PluginMetadataValue } from '../models/plugin-metadata';
import { Task } from './task';

const attributes = {
  ...Task.attributes,
  pluginId: Attributes.String({ modelKey: 'pluginId' }),
  modelId: Attributes.String({ modelKey: 'modelId' }),
  /** In lower case. */
  modelClassName: Attributes.String({ modelKey: 'modelClassName' }),
  modelHeaderMessageId: Attributes.String<string | null>({ modelKey: 'modelHeaderMessageId' }),
  value: Attributes.Obj<PluginMetadataValue>({ modelKey: 'value' }),
  /** What was there before. Without it the change cannot be undone. */
  undoValue: Attributes.Obj<PluginMetadataValue | undefined>({ modelKey: 'undoValue' }),
  /** The version of the value that this ends, when a later one of another device is to stay. */
  ends: Attributes.Number({ modelKey: 'ends' }),
};

/** A package's value. Its `expiration` may be a date, a date's text, seconds or milliseconds. */
interface NewValue {
  expiration?: Date | string | number | null;
  [key: string]: unknown;
}

interface MetadataToSave {
  readonly model: Model & { readonly headerMessageId?: string };
  readonly pluginId: string;
  readonly value: NewValue;
  readonly undoValue?: NewValue;
}

/** No time in seconds is as large, and no time in milliseconds of our days is smaller. */
const LARGEST_SECONDS = 1_000_000_000_000;

export interface SyncbackMetadataTask extends MembersOf<typeof attributes> {}

/** Sets what a package keeps on an object. */
export class SyncbackMetadataTask extends Task {
  static override attributes = attributes;

  /** The values' `expiration` becomes seconds since 1970 in the objects that are given. */
  static forSaving({ model, pluginId, value, undoValue }: MetadataToSave): SyncbackMetadataTask {
    if (!pluginId) {
      throw new Error('SyncbackMetadataTask.forSaving: You must specify a pluginId.');
    }
    if (!model) {
      throw new Error(
        'SyncbackMetadataTask.forSaving: model is null. There is nothing to keep the value on.',
      );
    }
    countExpirationInSeconds(value);
    countExpirationInSeconds(undoValue);
    return new SyncbackMetadataTask({
      pluginId,
      modelId: model.id,
      modelClassName: model.ctor.name.toLowerCase(),
      modelHeaderMessageId: model.headerMessageId || null,
      accountId: model.accountId,
      value,
      undoValue,
    });
  }

  /** Also when it has come from another window. */
  override get canBeUndone(): boolean {
    return Boolean(this.undoValue);
  }

  override createUndoTask(): this {
    const task = this.createIdenticalTask();
    task.value = this.undoValue!;
    task.undoValue = this.value;
    return task;
  }
}

function countExpirationInSeconds(value: NewValue | undefined): void {
  if (!value?.expiration) return;
  const { expiration } = value;
  const time = typeof expiration === 'number' ? expiration : new Date(expiration).getTime();
  value.expiration = Math.round(time > LARGEST_SECONDS ? time / 1000 : time);
}
