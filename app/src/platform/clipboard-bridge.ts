import { isBrowser } from './current-platform';
import { askHost } from './host-requests';

export interface ClipboardBridge {
  /** Resolves once the system has the text. */
  writeText(text: string): Promise<void>;
}

export const clipboardBridge: ClipboardBridge = isBrowser()
  ? { writeText: text => navigator.clipboard.writeText(text) }
  : { writeText: text => askHost('clipboard:write-text', text) };
