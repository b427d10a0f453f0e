/** Names of settings within settings: `core.workspace.mode`. A dot after a backslash parts nothing. */
const PARTING_DOT = /(?<!\\)\./;

/** Inside of every object; a key path made from outside data must never reach them. */
const RESERVED_KEYS = ['__proto__', 'constructor', 'prototype'];

export type JSONObject = Record<string, any>;

export function splitKeyPath(keyPath: string): string[] {
  const keys = keyPath.split(PARTING_DOT);
  const reserved = keys.find(key => RESERVED_KEYS.includes(key));
  if (reserved) throw new Error(`splitKeyPath - "${reserved}" cannot be part of a key path`);
  return keys;
}

/** Undefined when any step leads nowhere. Without a key path it is the tree itself. */
export function valueForKeyPath(object: unknown, keyPath?: string): any {
  if (keyPath === undefined) return object;
  let value = object;
  for (const key of splitKeyPath(keyPath)) {
    if (!isTree(value) || !Object.hasOwn(value, key)) return undefined;
    value = value[key];
  }
  return value ?? undefined;
}

/** Makes the missing steps. No value, or null, takes the last key out. */
export function setValueForKeyPath(object: JSONObject, keyPath: string, value: unknown): void {
  const keys = splitKeyPath(keyPath);
  const lastKey = keys.pop()!;
  let parent = object;
  for (const key of keys) {
    if (!isTree(parent[key])) parent[key] = {};
    parent = parent[key];
  }
  if (value === undefined || value === null) delete parent[lastKey];
  else parent[lastKey] = value;
}

/** Takes out the first element that is equal, and gives back the same array. */
export function remove<Element>(array: Element[], element: Element): Element[] {
  const index = array.indexOf(element);
  if (index !== -1) array.splice(index, 1);
  return array;
}

function isTree(value: unknown): value is JSONObject {
  return typeof value === 'object' && value !== null;
}
