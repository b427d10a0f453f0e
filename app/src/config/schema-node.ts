import { isHash } from '../flux/models/utils/plain-objects';

/** Describes one setting, or a group of them. */
export interface SchemaNode {
  /** `string`, `number`, `integer`, `boolean`, `object`, `array`, `null`; several are tried in order. */
  type: string | readonly string[];
  default?: unknown;
  enum?: readonly unknown[];
  /** What the person sees for each value of `enum`. */
  enumLabels?: readonly string[];
  title?: string;
  note?: string;
  /** Of an `object`, in the order in which they are shown. */
  properties?: Record<string, SchemaNode>;
  /** What every element of an `array` is. */
  items?: SchemaNode;
  minimum?: number;
  maximum?: number;
  /** Shown on these systems only; everywhere when absent. */
  platforms?: readonly string[];
  /** Never shown in the preferences. */
  advanced?: boolean;
}

/** What the settings are before anybody has chosen: a tree like the settings themselves. */
export function extractDefaultsFromSchema(schema: SchemaNode): unknown {
  if (schema.default !== undefined && schema.default !== null) return schema.default;
  if (schema.type !== 'object' || !isHash(schema.properties)) return undefined;
  return Object.fromEntries(
    Object.entries(schema.properties).map(([key, node]) => [key, extractDefaultsFromSchema(node)]),
  );
}
