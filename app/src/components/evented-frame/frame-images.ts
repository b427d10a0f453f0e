import { filesBridge } from '../../platform/files-bridge';
import { askHost } from '../../platform/host-requests';
import { fetchFromAnywhere } from '../../platform/http-client';
import { ipcBridge } from '../../platform/ipc';
import { resolveAssetURL } from '../../platform/asset-urls';
import { shellBridge } from '../../platform/shell-bridge';
import { attachmentPath } from '../../services/attachment-address';

/** Asks where to, and shows the file there. Nothing happens when the picture cannot be had. */
export function saveImage(address: string): Promise<void> {
  const path = attachmentPath(address) ?? address;
  // A picture within the text itself has no name.
  const defaultPath = address.startsWith('data:') ? 'image' : path.split('/').pop()!;
  return AppEnv.showSaveDialog({ defaultPath }, async target => {
    const picture = target && (await loaded(address));
    if (!picture) return;
    await filesBridge.write(target, new Uint8Array(await picture.arrayBuffer()));
    shellBridge.showItemInFolder(target);
  });
}

export async function copyImage(address: string): Promise<void> {
  const picture = await loaded(address);
  const bitmap = picture && (await createImageBitmap(picture).catch(() => null));
  if (!bitmap) return;
  const canvas = document.createElement('canvas');
  canvas.width = bitmap.width;
  canvas.height = bitmap.height;
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  ipcBridge.send('write-image-to-clipboard', canvas.toDataURL());
}

/**
 * The picture's own bytes. What a page draws of pictures from elsewhere it may not read again, so they
 * come the way of files. Null when there is no such picture, not even if a server says so in a page.
 */
async function loaded(address: string): Promise<Blob | null> {
  try {
    const path = attachmentPath(address);
    if (path) return new Blob([(await askHost('files:read', path)) as BlobPart]);
    if (address.startsWith('data:')) return contentOf(address);
    const response = await fetchFromAnywhere(new URL(resolveAssetURL(address), location.href));
    return response.ok ? await response.blob() : null;
  } catch {
    return null;
  }
}

/** Pages of ours may not load such an address. */
function contentOf(dataAddress: string): Blob {
  const [head, ...rest] = dataAddress.slice('data:'.length).split(',');
  const content = decodeURIComponent(rest.join(','));
  const [type, ...parameters] = head!.split(';');
  if (!parameters.includes('base64')) return new Blob([content], { type });
  return new Blob([Uint8Array.from(atob(content), character => character.charCodeAt(0))], { type });
}
