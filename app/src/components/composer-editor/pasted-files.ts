import type { ClipboardEvent } from 'react';
import { isBrowser } from '../../platform';
import { appBridge } from '../../platform/app-bridge';
import { askHost } from '../../platform/host-requests';

export interface FileReceivers {
  readonly onFileReceived?: (path: string) => void;
  readonly onBlobReceived?: (blob: File, name: string) => void;
}

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': '.png',
  'image/jpg': '.jpg',
  'image/tiff': '.tiff',
};

/** Hands on the first file of the clipboard. Returns whether there was one. */
export function handleFilePasted(
  event: ClipboardEvent,
  onFileReceived: FileReceivers['onFileReceived'],
  onBlobReceived?: FileReceivers['onBlobReceived'],
): boolean {
  const item = [...event.clipboardData.items].find(({ kind }) => kind === 'file');
  const file = item?.getAsFile();
  if (!file) return false;
  const name = `Pasted File${EXTENSIONS[item!.type] ?? ''}`;
  if (!isBrowser()) {
    void pathOf(file, name).then(onFileReceived);
    return true;
  }
  onBlobReceived?.(file, name);
  return Boolean(onBlobReceived);
}

/** Where the file lies that was copied, or a copy of a picture that is in no file. */
async function pathOf(file: File, name: string): Promise<string> {
  const known = await window.quenbyHost!.pathOfFile(file);
  if (known) return known;
  const folder = `${appBridge.getPath('temp')}/-quenby-attachment-${crypto.randomUUID()}`;
  const path = `${folder}/${name}`;
  try {
    await askHost('files:make-folder', folder);
    await askHost('files:write', path, new Uint8Array(await file.arrayBuffer()));
  } catch (error) {
    // Whoever takes the path tells the person that nothing is there.
    console.error(`A pasted file could not be written to ${path}`, error);
  }
  return path;
}
