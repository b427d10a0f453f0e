import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { DefaultClient } from './default-client';
import { launcherPath } from './launcher';
import { desktopName } from './package-description';

/** Takes the role over when we give it up, whether it is installed or not. */
const OTHER_CLIENT = 'thunderbird.desktop';

export const linuxDefaultClient: DefaultClient = {
  async isRegistered(scheme) {
    const chosen = await xdgMime('query', 'default', linksOf(scheme));
    return chosen.trim() === desktopName;
  },

  async register(scheme) {
    // The tool would report success, and the links would go elsewhere.
    if (!launcherPath()) throw new Error(`${desktopName} is not installed on this desktop`);
    await xdgMime('default', desktopName, linksOf(scheme));
    return true;
  },

  async reset(scheme) {
    await xdgMime('default', OTHER_CLIENT, linksOf(scheme));
  },
};

const linksOf = (scheme: string) => `x-scheme-handler/${scheme}`;

async function xdgMime(...args: readonly string[]): Promise<string> {
  try {
    const { stdout } = await promisify(execFile)('xdg-mime', args);
    return stdout;
  } catch (error) {
    // By these words the person is told what to install.
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    throw isMissing ? new Error('xdg-mime: not found', { cause: error }) : error;
  }
}
