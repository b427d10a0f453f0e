import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isMac } from '../app/src/platform/current-platform';
import type { HostShell } from './contract';
import { SessionBus } from './session-bus';
import { runForUser } from './user-programs';

/** What a link may do outside: an address of any other kind could start anything. */
const OUTWARD_PROTOCOLS = ['http:', 'https:', 'tel:', 'mailto:'];
/** On macOS it opens the system's dictionary; elsewhere it can lead to a stranger's server. */
const DICTIONARY = 'dict:';
const FILE_MANAGER_LIMIT_MS = 3000;

/** Hands addresses and files to the person's other programs. */
export class Shell implements HostShell {
  constructor(private readonly log: (message: string, error?: unknown) => void) {}

  async openExternal(url: string): Promise<void> {
    const address = new URL(url);
    const isWord = isMac() && address.protocol === DICTIONARY;
    if (!isWord && !OUTWARD_PROTOCOLS.includes(address.protocol)) {
      throw new Error(`Links that begin with "${address.protocol}" are not opened`);
    }
    await openWithDesktop(address.href);
  }

  async openPath(path: string): Promise<string> {
    try {
      await stat(path);
      await openWithDesktop(path);
      return '';
    } catch (error) {
      return (error as Error).message;
    }
  }

  showItemInFolder(path: string): void {
    showInFileManager(path)
      // Not every file manager can select a file.
      .catch(() => openWithDesktop(dirname(path)))
      .catch(error => this.log(`The folder of "${path}" could not be shown`, error));
  }
}

function openWithDesktop(target: string): Promise<void> {
  return runForUser(isMac() ? 'open' : 'xdg-open', [target]);
}

async function showInFileManager(path: string): Promise<void> {
  const bus = await SessionBus.connect();
  try {
    const call = {
      destination: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
      interface: 'org.freedesktop.FileManager1',
      member: 'ShowItems',
      signature: 'ass',
      body: [[pathToFileURL(path).href], ''],
    };
    await bus.call(call, FILE_MANAGER_LIMIT_MS);
  } finally {
    bus.close();
  }
}
