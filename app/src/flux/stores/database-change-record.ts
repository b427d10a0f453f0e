import type { Delta } from '../models/engine-protocol';
import type { Model } from '../models/model';
import type { ChangeRecord } from '../models/query-subscription';
import { convertToModel, type ModelJSON } from '../models/utils/model-json';

/** "metadata-expiration" tells that the time has come that a feature has noted on the objects. */
export type ChangeType = Delta['type'];

/** What changed in the database, for everybody who listens to its store. */
export class DatabaseChangeRecord implements ChangeRecord {
  readonly type: ChangeType;
  /** The name of the class that the objects' table belongs to. */
  readonly objectClass: string;
  readonly objects: readonly Model[];
  /** The objects as they came; none when they were models already. */
  readonly objectsRawJSON: readonly ModelJSON[];

  constructor({
    type,
    objectClass,
    objects,
    objectsRawJSON,
  }: Omit<DatabaseChangeRecord, 'toJSON'>) {
    this.type = type;
    this.objectClass = objectClass;
    this.objects = objects;
    this.objectsRawJSON = objectsRawJSON;
  }

  static fromDelta({ type, modelClass, modelJSONs }: Delta): DatabaseChangeRecord {
    return new DatabaseChangeRecord({
      type,
      objectClass: modelClass,
      objects: modelJSONs.map(json => convertToModel(json)),
      objectsRawJSON: modelJSONs,
    });
  }

  /** The objects can be large, and whoever gets the text can read them from the database. */
  toJSON(): Pick<DatabaseChangeRecord, 'type' | 'objectClass'> {
    const { type, objectClass } = this;
    return { type, objectClass };
  }
}
