/*
 * Checks the settings tree without a Config around it: the tree is flattened to its leaves, whose
 * defaults go through the schema enforcers, and the module is then imported afresh under several
 * system locales.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { configSchema } from './config-schema';
import { executeSchemaEnforcers } from './schema-enforcers';
import type { SchemaNode } from './schema-node';

afterEach(() => vi.unstubAllGlobals());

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
    // Values and labels are matched by index, so their counts must agree; without labels both
    // sides are undefined.
    expect(node.enumLabels?.length, keyPath).toBe(node.enumLabels && node.enum?.length);
  }
});

it.each([
  ['en-US', false],
  ['en-GB', true],
  ['de-DE', true],
  ['ar-EG', false],
])('counts the hours of a new person as %s does', async (systemLocale, countsTo24) => {
  // The built tree is kept in a module variable, so only a fresh import after the stub sees the
  // new locale.
  vi.resetModules();
  vi.stubGlobal('window', { quenbyHost: { boot: { systemLocale } } });
  const { configSchema: schemaThere } = await import('./config-schema');
  const workspace = schemaThere().properties?.core?.properties?.workspace;
  expect(workspace?.properties?.use24HourClock?.default).toBe(countsTo24);
});
