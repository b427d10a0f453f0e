import type { KeystrokesByCommand } from './key-bindings';

/** All keystrokes of each command, where a command keeps the place of its first appearance. */
export function mergedBindings(
  tables: readonly KeystrokesByCommand[],
): Record<string, readonly string[]> {
  const merged: Record<string, string[]> = {};
  for (const table of tables) {
    for (const [command, keystrokes] of Object.entries(table)) {
      if (!Object.hasOwn(merged, command)) merged[command] = [];
      merged[command]!.push(...keystrokes);
    }
  }
  return merged;
}
