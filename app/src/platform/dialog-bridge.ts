import { hostOfWindow, isBrowser } from './current-platform';
import type {
  MessageBoxAnswer,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from './dialog-options';
import { askHost } from './host-requests';
import { showMessageBox } from './message-box';
import { noBrowserForm } from './missing-operations';
import { isPageDark } from './page-appearance';

/** Questions to the person. No page stands still for an answer. */
export interface DialogBridge {
  showMessageBox(options: MessageBoxOptions): Promise<MessageBoxAnswer>;
  /** The chosen paths; none when the person has changed their mind. */
  showOpenDialog(options: OpenDialogOptions): Promise<readonly string[]>;
  showSaveDialog(options: SaveDialogOptions): Promise<string | undefined>;
}

const hostDialogs: DialogBridge = {
  async showMessageBox(options) {
    const { isVisible, isMinimized } = hostOfWindow()!.state.window;
    // In a window that is out of sight the question would never be answered.
    return isVisible && !isMinimized
      ? showMessageBox(options)
      : askHost('dialog:message-box', options);
  },
  showOpenDialog: options => askHost('dialog:open', options, isPageDark()),
  showSaveDialog: options => askHost('dialog:save', options, isPageDark()),
};

const webDialogs: DialogBridge = {
  async showMessageBox(options) {
    // The browser's own box knows two answers at most, and the next blank of whoever types on would be one.
    if (options.buttons.length > 1) return showMessageBox(options);
    return { response: browserMessageBoxSync(options), checkboxChecked: false };
  },
  showOpenDialog: () => noBrowserForm('showOpenDialog'),
  showSaveDialog: () => noBrowserForm('showSaveDialog'),
};

export const dialogBridge: DialogBridge = isBrowser() ? webDialogs : hostDialogs;

/** Asks with the browser's own boxes, which say "OK" and "Cancel" whatever the buttons are called. */
export function browserMessageBoxSync({
  message,
  detail,
  buttons,
  defaultId = 0,
  cancelId = 1,
}: Partial<MessageBoxOptions>): number {
  const text = [message, detail].filter(Boolean).join('\n\n');
  if (!buttons || buttons.length <= 1) {
    alert(text);
    return 0;
  }
  // Where the safe button is the default one, "OK" means the other.
  const confirmedId = defaultId === cancelId ? 1 - cancelId : defaultId;
  return confirm(text) ? confirmedId : cancelId;
}
