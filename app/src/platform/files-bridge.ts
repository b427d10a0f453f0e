import { isBrowser } from './current-platform';
import { askHost } from './host-requests';
import { withoutBrowserForm } from './missing-operations';

/** Files of the person's computer, as far as they are open to us. */
export interface FilesBridge {
  exists(path: string): Promise<boolean>;
  /** Takes the place of what is there. */
  write(path: string, content: string | Uint8Array): Promise<void>;
}

const hostFiles: FilesBridge = {
  exists: path => askHost('files:exists', path),
  write: (path, content) => askHost('files:write', path, content),
};

export const filesBridge: FilesBridge = isBrowser() ? withoutBrowserForm(hostFiles) : hostFiles;
