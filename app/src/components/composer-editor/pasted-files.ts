import type { ClipboardEvent } from 'react';
import { filesBridge, isBrowser } from '../../platform';
import { withUnreadStyles } from '../../services/unread-styles';
import type { ReceivePicture } from './copied-pictures';

export interface FileReceivers {
  readonly onFileReceived?: (path: string | Promise<string>) => void;
  readonly onBlobReceived?: (blob: File, name: string) => void;
  readonly onPictureReceived?: ReceivePicture;
}

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': '.png',
  'image/jpg': '.jpg',
  'image/jpeg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/bmp': '.bmp',
  'image/tiff': '.tiff',
};

export const nameOfPasted = (type: string) => `Pasted File${EXTENSIONS[type] ?? ''}`;

/** Hands on the files of the clipboard. Returns whether there were any. */
export function handleFilePasted(
  event: ClipboardEvent,
  onFileReceived: FileReceivers['onFileReceived'],
  onBlobReceived?: FileReceivers['onBlobReceived'],
): boolean {
  if (holdsWords(event.clipboardData.getData('text/html'))) return false;
  const files = [...event.clipboardData.items].flatMap(item => item.getAsFile() ?? []);
  for (const file of files) {
    const name = nameOfPasted(file.type);
    if (isBrowser()) onBlobReceived?.(file, name);
    else onFileReceived?.(filesBridge.pathOf(file, name));
  }
  return files.length > 0 && (!isBrowser() || Boolean(onBlobReceived));
}

/** Spreadsheets also offer a picture of the cells that were copied. */
export const holdsWords = (html: string) =>
  Boolean(
    new DOMParser().parseFromString(withUnreadStyles(html), 'text/html').body.textContent.trim(),
  );
