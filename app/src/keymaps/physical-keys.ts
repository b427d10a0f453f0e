import { hasMacKeys } from '../platform/current-platform';

/** The same for two keystrokes that are written otherwise, such as "mod+q" and "ctrl+q". */
export function physicalKeys(keystroke: string): string {
  return keystroke.replaceAll('mod', hasMacKeys() ? 'command' : 'ctrl');
}
