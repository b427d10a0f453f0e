import { DatabaseObjectRegistry } from '../../../registries/database-object-registry';
import type { Model } from '../model';

/** The JSON form of a stored object. */
export interface ModelJSON {
  /** Its class. */
  readonly __cls?: string;
  readonly [jsonKey: string]: unknown;
}

/** The model that a JSON object describes, of the class that it names; none for no object. */
export function convertToModel<M extends Model = Model>(json: ModelJSON): M;
export function convertToModel(json: ModelJSON | null | undefined): Model | null;
export function convertToModel(json: ModelJSON | null | undefined): Model | null {
  if (!json) return null;
  if (!json.__cls) throw new Error('convertToModel: no __cls found on object.');
  if (!DatabaseObjectRegistry.isInRegistry(json.__cls)) {
    throw new Error('convertToModel: __cls is not a known class.');
  }
  return DatabaseObjectRegistry.deserialize(json.__cls, json);
}

/** For `JSON.parse`: objects of known classes come back as models. */
export function modelTypesReviver(_key: string, value: unknown): unknown {
  const name = (value as ModelJSON | null | undefined)?.__cls;
  if (!name || !DatabaseObjectRegistry.isInRegistry(name)) return value;
  return DatabaseObjectRegistry.deserialize(name, value as ModelJSON);
}
