import { isEqual } from '../flux/models/utils/equality';
import { isHash } from '../flux/models/utils/plain-objects';
import type { SchemaNode } from './schema-node';

/** Gives the value as the schema wants it, or fails when that cannot be had. */
export type SchemaEnforcer = (keyPath: string, value: any, schema: SchemaNode) => unknown;

/** By type; those under `*` follow on every type. */
const schemaEnforcers = new Map<string, SchemaEnforcer[]>();

export function addSchemaEnforcer(typeName: string, enforcer: SchemaEnforcer): void {
  schemaEnforcers.set(typeName, [...(schemaEnforcers.get(typeName) ?? []), enforcer]);
}

export function addSchemaEnforcers(
  table: Readonly<Record<string, Readonly<Record<string, SchemaEnforcer>>>>,
): void {
  for (const [typeName, named] of Object.entries(table)) {
    for (const enforcer of Object.values(named)) addSchemaEnforcer(typeName, enforcer);
  }
}

/** The first type that the value can be made to fit decides. */
export function executeSchemaEnforcers(
  keyPath: string,
  value: unknown,
  schema: SchemaNode,
): unknown {
  const types = typeof schema.type === 'string' ? [schema.type] : schema.type;
  let failure: unknown;
  for (const type of types) {
    try {
      return enforceType(type, keyPath, value, schema);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

function enforceType(type: string, keyPath: string, value: unknown, schema: SchemaNode): unknown {
  const own = schemaEnforcers.get(type);
  if (!own) throw invalid(keyPath, value, `has no known type: ${type}`);
  return [...own, ...schemaEnforcers.get('*')!].reduce(
    (conformed, enforce) => enforce(keyPath, conformed, schema),
    value,
  );
}

addSchemaEnforcers({
  integer: {
    coerce(keyPath, value) {
      const number = parseInt(value, 10);
      if (!Number.isFinite(number)) throw invalid(keyPath, value, 'cannot be coerced into an int');
      return number;
    },
  },
  number: {
    coerce(keyPath, value) {
      const number = parseFloat(value);
      if (!Number.isFinite(number)) {
        throw invalid(keyPath, value, 'cannot be coerced into a number');
      }
      return number;
    },
  },
  boolean: {
    coerce(keyPath, value) {
      if (typeof value === 'boolean') return value;
      const text = typeof value === 'string' ? value.toLowerCase() : '';
      if (text === 'true') return true;
      if (text === 'false') return false;
      throw invalid(keyPath, value, "must be a boolean or the string 'true' or 'false'");
    },
  },
  string: {
    validate(keyPath, value) {
      if (typeof value !== 'string') throw invalid(keyPath, value, 'must be a string');
      return value;
    },
  },
  null: {
    coerce(keyPath, value) {
      if (value !== undefined && value !== null) throw invalid(keyPath, value, 'must be null');
      return value;
    },
  },
  object: {
    coerce(keyPath, value, { properties }) {
      if (!isHash(value)) throw invalid(keyPath, value, 'must be an object');
      if (!properties) return value;
      const entries = Object.entries(value).flatMap(([key, item]) => {
        const node = Object.hasOwn(properties, key) ? properties[key] : undefined;
        if (!node) return [[key, item]];
        const itemPath = keyPath ? `${keyPath}.${key}` : key;
        return conformedItem('object', itemPath, item, node).map(conformed => [key, conformed]);
      });
      return Object.fromEntries(entries);
    },
  },
  array: {
    coerce(keyPath, value, { items }) {
      if (!Array.isArray(value)) throw invalid(keyPath, value, 'must be an array');
      if (!items) return value;
      return value.flatMap(item => conformedItem('array', keyPath, item, items));
    },
  },
  '*': {
    coerceMinimumAndMaximum(_keyPath, value, { minimum, maximum }) {
      if (typeof value !== 'number') return value;
      const raised = typeof minimum === 'number' ? Math.max(value, minimum) : value;
      return typeof maximum === 'number' ? Math.min(raised, maximum) : raised;
    },
    validateEnum(keyPath, value, schema) {
      const allowed = schema.enum;
      if (!allowed?.length || allowed.some(one => isEqual(one, value))) return value;
      throw invalid(keyPath, value, `is not one of ${JSON.stringify(allowed)}`);
    },
  },
});

/** Nothing when the item does not fit: one bad value must not cost its neighbours. */
function conformedItem(
  container: string,
  keyPath: string,
  item: unknown,
  schema: SchemaNode,
): unknown[] {
  try {
    return [executeSchemaEnforcers(keyPath, item, schema)];
  } catch (error) {
    console.warn(`Error setting item in ${container}: ${(error as Error).message}`);
    return [];
  }
}

function invalid(keyPath: string, value: unknown, reason: string): Error {
  return new Error(`Validation failed at ${keyPath}, ${JSON.stringify(value)} ${reason}`);
}
