/** For example `{ 'core:undo': ['mod+z'] }`. */
export type KeystrokesByCommand = Readonly<Record<string, readonly string[]>>;

const MODIFIERS = [
  [/shift/gi, 'Shift'],
  [/command/gi, 'Command'],
  [/mod/gi, 'CmdOrCtrl'],
  [/ctrl/gi, 'Ctrl'],
  [/alt/gi, 'Alt'],
] as const;

/** How a menu writes the first of a command's shortcuts: "mod+shift+z" as "CmdOrCtrl+Shift+Z". */
export function acceleratorForCommand(
  command: string,
  keystrokesByCommand: KeystrokesByCommand,
): string | undefined {
  const keystroke = keystrokesByCommand[command]?.[0];
  if (!keystroke) return undefined;
  const parts = (/f\d+/.test(keystroke) ? keystroke.toUpperCase() : keystroke).split('+');
  const key = parts.pop()!;
  return [...parts.map(modifier), key.toUpperCase()].join('+');
}

function modifier(name: string): string {
  return MODIFIERS.reduce((text, [pattern, written]) => text.replace(pattern, written), name);
}
