import { announcement } from '../flux/announcement';
import { deepClone } from '../flux/models/utils/deep-clone';
import { isEqual } from '../flux/models/utils/equality';
import { isHash } from '../flux/models/utils/plain-objects';
import { Disposable } from '../utils/disposable';
import type { ConfigPersistence } from './config-persistence';
import type { JSONObject } from './key-paths';
import { remove, setValueForKeyPath, splitKeyPath, valueForKeyPath } from './key-paths';
import { addSchemaEnforcer, addSchemaEnforcers, executeSchemaEnforcers } from './schema-enforcers';
import { extractDefaultsFromSchema, type SchemaNode } from './schema-node';

export interface ConfigChange {
  readonly oldValue: any;
  readonly newValue: any;
}

type ChangeCallback = (change: ConfigChange) => void;

/**
 * The settings, as one process or window sees them. Each reads from its own copy; every change goes
 * to the one settings object that they share, and is there when the call returns.
 */
export class Config {
  static readonly addSchemaEnforcer = addSchemaEnforcer;
  static readonly addSchemaEnforcers = addSchemaEnforcers;
  static readonly executeSchemaEnforcers = executeSchemaEnforcers;

  /** What is stored, without defaults. */
  settings: JSONObject = {};
  defaultSettings: JSONObject = {};
  schema: SchemaNode = { type: 'object', properties: {} };
  private transactDepth = 0;
  private readonly didChange = announcement();

  constructor(
    private readonly persistence: ConfigPersistence,
    private readonly reportError: (error: unknown) => void,
  ) {
    persistence.onChange?.(settings => this.updateSettings(settings));
  }

  /** A copy of the value, with what is not stored taken from the defaults. */
  get(keyPath?: string): any {
    const value = deepClone(valueForKeyPath(this.settings, keyPath));
    const fallback = deepClone(valueForKeyPath(this.defaultSettings, keyPath));
    if (value === undefined) return fallback;
    return isHash(value) && isHash(fallback) ? { ...fallback, ...value } : value;
  }

  /** Whether the value was stored; false when it is none that this setting can have. */
  set(keyPath: string, value?: unknown): boolean {
    let next: unknown;
    try {
      next = value === undefined ? this.defaultOf(keyPath) : this.conform(keyPath, value);
    } catch (error) {
      this.logFailure(`Failed to set keyPath: ${keyPath} = ${value}`, error);
      return false;
    }
    if (typeof next === 'object' && next !== null) next = JSON.parse(JSON.stringify(next));
    this.persistence.setRawValue(keyPath, next);
    this.load();
    return true;
  }

  /** Back to the default. */
  unset(keyPath: string): boolean {
    return this.set(keyPath, this.defaultOf(keyPath));
  }

  /** Calls back at once, and then after every change of the value. */
  observe(keyPath: string, callback: (value: any) => void): Disposable {
    callback(this.get(keyPath));
    return this.onDidChange(keyPath, ({ newValue }) => callback(newValue));
  }

  onDidChange(callback: ChangeCallback): Disposable;
  onDidChange(keyPath: string | undefined, callback: ChangeCallback): Disposable;
  onDidChange(first: string | ChangeCallback | undefined, second?: ChangeCallback): Disposable {
    const [keyPath, callback] = typeof first === 'function' ? [undefined, first] : [first, second!];
    let value = this.get(keyPath);
    const stop = this.didChange.listen(() => {
      const oldValue = value;
      value = this.get(keyPath);
      if (isEqual(oldValue, value)) return;
      try {
        callback({ oldValue, newValue: value });
      } catch (error) {
        // The change has happened: neither its author nor the other listeners can help it.
        this.logFailure(`A listener to ${keyPath ?? 'the settings'} failed`, error);
      }
    });
    return new Disposable(stop);
  }

  /** Listeners hear of everything that the callback changes at once, when it has ended. */
  transact<Result>(callback: () => Result): Result {
    this.transactDepth++;
    try {
      return callback();
    } finally {
      this.transactDepth--;
      this.announceChange();
    }
  }

  /** The list's new length. */
  pushAtKeyPath(keyPath: string, value: unknown): number {
    const list = this.listAt(keyPath, 'pushAtKeyPath');
    const length = list.push(value);
    this.set(keyPath, list);
    return length;
  }

  /** The list's new length. */
  unshiftAtKeyPath(keyPath: string, value: unknown): number {
    const list = this.listAt(keyPath, 'unshiftAtKeyPath');
    const length = list.unshift(value);
    this.set(keyPath, list);
    return length;
  }

  removeAtKeyPath(keyPath: string, value: unknown): unknown[] {
    const list = remove(this.listAt(keyPath, 'removeAtKeyPath'), value);
    this.set(keyPath, list);
    return list;
  }

  /** The node itself: a change to it changes what settings can be. */
  getSchema(keyPath?: string): SchemaNode | undefined {
    let node = this.schema;
    for (const key of keyPath === undefined ? [] : splitKeyPath(keyPath)) {
      if (!node.properties || !Object.hasOwn(node.properties, key)) return undefined;
      node = node.properties[key]!;
    }
    return node;
  }

  /** Takes over the defaults, and drops what is stored but cannot be. */
  setSchema(keyPath: string | undefined, schema: SchemaNode): void {
    if (!isHash(schema)) {
      throw new Error(`Error loading schema for ${keyPath}: schemas can only be objects!`);
    }
    if (!schema.type) {
      throw new Error(
        `Error loading schema for ${keyPath}: schema objects must have a type attribute`,
      );
    }
    let node = this.schema;
    for (const key of keyPath === undefined ? [] : splitKeyPath(keyPath)) {
      node.type = 'object';
      node.properties ??= {};
      if (!Object.hasOwn(node.properties, key)) node.properties[key] = {} as SchemaNode;
      node = node.properties[key]!;
    }
    Object.assign(node, schema);
    this.transact(() => {
      this.setDefaults(keyPath, extractDefaultsFromSchema(schema));
      this.resetSettingsForSchemaChange();
    });
  }

  setDefaults(keyPath: string | undefined, defaults: unknown): void {
    if (isHash(defaults)) {
      for (const [key, value] of Object.entries(defaults)) {
        this.setDefaults(keyPath === undefined ? key : `${keyPath}.${key}`, value);
      }
      return;
    }
    try {
      const value = this.conform(keyPath!, defaults);
      setValueForKeyPath(this.defaultSettings, keyPath!, value);
      this.announceChange();
    } catch (error) {
      const json = JSON.stringify(defaults);
      this.logFailure(`Failed to set keypath to default: ${keyPath} = ${json}`, error);
    }
  }

  load(): void {
    this.updateSettings(this.getRawValues());
  }

  updateSettings(settings: JSONObject): void {
    if (isEmpty(settings)) {
      throw new Error(`Tried to update settings with false-y value: ${settings}`);
    }
    this.settings = settings;
    this.announceChange();
  }

  /** A fresh copy of everything that is stored. */
  getRawValues(): JSONObject {
    try {
      const settings = JSON.parse(this.persistence.getRawValuesString());
      if (isEmpty(settings)) throw new Error('settings is falsey or empty');
      return settings;
    } catch (error) {
      this.logFailure('Failed to parse response from getRawValuesString', error);
      throw error;
    }
  }

  /** Drops stored values that the schema does not allow. Those that it doesn't know stay. */
  resetSettingsForSchemaChange(): void {
    this.transact(() => {
      let isStored = false;
      while (!isStored) {
        const settings = this.getRawValues();
        const conformed = executeSchemaEnforcers('', settings, this.schema) as JSONObject;
        if (isEmpty(conformed)) throw new Error('settings is falsey or empty');
        // Most windows find everything in order, and then have nothing to tell the others.
        if (isEqual(settings, conformed)) return;
        isStored = this.persistence.setSettings(conformed);
      }
      this.load();
    });
  }

  private defaultOf(keyPath: string): unknown {
    return deepClone(valueForKeyPath(this.defaultSettings, keyPath));
  }

  private conform(keyPath: string, value: unknown): unknown {
    const schema = this.getSchema(keyPath);
    return schema ? executeSchemaEnforcers(keyPath, value, schema) : value;
  }

  private listAt(keyPath: string, operation: string): unknown[] {
    const value = this.get(keyPath) ?? [];
    if (Array.isArray(value)) return value;
    throw new Error(
      `Config.${operation} is intended for array values. Value ${JSON.stringify(value)} is not an array.`,
    );
  }

  private announceChange() {
    if (this.transactDepth === 0) this.didChange();
  }

  private logFailure(text: string, error: unknown) {
    const failure = error instanceof Error ? error : new Error(String(error));
    failure.message = `${text}: ${failure.message}`;
    console.error(failure);
    this.reportError(failure);
  }
}

function isEmpty(settings: unknown): boolean {
  return !isHash(settings) || Object.keys(settings).length === 0;
}
