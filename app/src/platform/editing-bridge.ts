import { hostOfWindow } from './current-platform';
import type { EditingCommand } from './host-page';

const COMMANDS_OF_DOCUMENT: Partial<Record<EditingCommand, string>> = {
  pasteAndMatchStyle: 'paste',
};

/** Edits whatever has the focus, also inside a message; the browser build reaches its page only. */
export function editFocused(command: EditingCommand): void {
  const host = hostOfWindow();
  if (host) host.edit(command);
  else document.execCommand(COMMANDS_OF_DOCUMENT[command] ?? command);
}
