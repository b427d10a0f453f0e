import type { HostDialogs, HostSecrets, HostShell, HostWindow } from './contract';
import type { PageLink } from './page-link';
import type { AuxiliaryWindowOptions } from './windows';

/** What the helpers of the main process may use of the host around them. */
export interface ServiceSurroundings {
  readonly configDirPath: string;
  /** Of this run only, and readable by nobody else. */
  readonly temporaryPath: string;
  readonly link: PageLink;
  /** A window of our own beside those of the client, such as a message box. */
  createAuxiliaryWindow(options: AuxiliaryWindowOptions): HostWindow;
  windowOf(id: number): HostWindow | undefined;
  log(message: string, error?: unknown): void;
}

export interface HostServices {
  readonly dialogs: HostDialogs;
  readonly shell: HostShell;
  readonly secrets: HostSecrets;
  /** Called when no window is left. */
  close(): Promise<void>;
}

/** Builds the dialogs, the shell and so on, and answers the pages that ask for them. */
export function registerHostServices(_surroundings: ServiceSurroundings): HostServices {
  const missing = (name: string) => () => {
    throw new Error(`${name} is not available yet`);
  };
  return {
    dialogs: {
      messageBox: missing('dialogs.messageBox'),
      open: missing('dialogs.open'),
      save: missing('dialogs.save'),
    },
    shell: {
      openExternal: missing('shell.openExternal'),
      openPath: missing('shell.openPath'),
      showItemInFolder: missing('shell.showItemInFolder'),
    },
    secrets: {
      isAvailable: missing('secrets.isAvailable'),
      encrypt: missing('secrets.encrypt'),
      decrypt: missing('secrets.decrypt'),
    },
    close: async () => {},
  };
}
