import type { ModelJSON } from '../flux/models/utils/model-json';

/** What a registered class can do: be made empty and filled from JSON. */
export interface Serializable {
  fromJSON(json: object): unknown;
}

export type SerializableClass<Item extends Serializable = Serializable> = new () => Item;

/**
 * Classes by name. A factory gives the class, so that its module need not load before the first
 * object of it turns up.
 */
export class SerializableRegistry<Class extends SerializableClass = SerializableClass> {
  // A map, not an object: names come from JSON, and "constructor" must not be one of them.
  private readonly factories = new Map<string, () => Class>();

  register(name: string, constructorFactory: () => Class): void {
    this.factories.set(name, constructorFactory);
  }

  unregister(name: string): void {
    this.factories.delete(name);
  }

  isInRegistry(name: string): boolean {
    return this.factories.has(name);
  }

  get(name: string): Class {
    const factory = this.factories.get(name);
    if (!factory) throw new Error(`SerializableRegistry::get - no class is registered as ${name}`);
    return factory();
  }

  /** In the order in which the names were first registered. */
  getAllConstructors(): Class[] {
    return [...this.factories.values()].map(factory => factory());
  }

  /** The registered names, in the same order. */
  names(): string[] {
    return [...this.factories.keys()];
  }

  deserialize(name: string, dataJSON: string | ModelJSON): InstanceType<Class> {
    const data = typeof dataJSON === 'string' ? (JSON.parse(dataJSON) as ModelJSON) : dataJSON;
    const klass = this.get(name);
    if (!klass) {
      throw new Error(
        `Unsure of how to inflate ${JSON.stringify(data)}. Your constructor factory must return a class constructor.`,
      );
    }
    const object = new klass() as InstanceType<Class>;
    object.fromJSON(data);
    return object;
  }
}
