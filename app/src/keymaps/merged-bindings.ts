import type { KeystrokesByCommand } from './key-bindings';
import { physicalKeys } from './physical-keys';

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

const QUIT = 'application:quit';

/**
 * A key does everything that it is bound to, but it must not end the program besides: some people know
 * Ctrl+Q as "Mark as Read".
 */
export function withoutUnexpectedQuit(bindings: KeystrokesByCommand): KeystrokesByCommand {
  const { [QUIT]: quitting = [], ...others } = bindings;
  const taken = new Set(Object.values(others).flat().map(physicalKeys));
  return { ...bindings, [QUIT]: quitting.filter(keystroke => !taken.has(physicalKeys(keystroke))) };
}
