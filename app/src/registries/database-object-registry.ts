import type { ModelClass } from '../flux/models/model';
import { SerializableRegistry } from './serializable-registry';

class ObjectRegistry extends SerializableRegistry<ModelClass> {}

/** Every class of stored objects, by the name that its objects carry in `__cls`. */
export const DatabaseObjectRegistry = new ObjectRegistry();
