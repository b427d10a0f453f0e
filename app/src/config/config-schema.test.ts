import { expect, it } from 'vitest';
import { configSchema } from './config-schema';
import { executeSchemaEnforcers } from './schema-enforcers';
import type { SchemaNode } from './schema-node';

/** The settings themselves, by key path. */
function settingsIn(node: SchemaNode, keyPath = ''): [keyPath: string, node: SchemaNode][] {
  if (!node.properties) return [[keyPath, node]];
  return Object.entries(node.properties).flatMap(([key, child]) =>
    settingsIn(child, keyPath ? `${keyPath}.${key}` : key),
  );
}

it('knows every setting, and allows each its own default', () => {
  const settings = settingsIn(configSchema());
  expect(settings).toHaveLength(49);
  for (const [keyPath, node] of settings) {
    expect(executeSchemaEnforcers(keyPath, node.default, node), keyPath).toEqual(node.default);
    expect(node.enumLabels?.length, keyPath).toBe(node.enumLabels && node.enum?.length);
  }
});
