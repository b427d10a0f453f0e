import { rootURLForServer } from '../config/service-root';
import type {} from '../global/app-env';

/**
 * The addresses by which messages show pictures among their attachments. A page could not load a
 * `file:` address, and from our own origin a stranger's file would be a part of the program.
 */
const ROOT = 'quenby://attachment/';

/** @param place what `AttachmentStore.pathForFile` says: a path, or an address in the browser build */
export function attachmentAddress(place: string): string {
  if (/^(https?|blob):/.test(place)) return place;
  const names = place.slice(filesFolder().length).split('/');
  return ROOT + names.map(encodedName).join('/');
}

/** The way back; null for every other address. */
export function attachmentPath(address: string): string | null {
  return address.startsWith(ROOT)
    ? filesFolder() + decodeURIComponent(address.slice(ROOT.length))
    : null;
}

/** Whether the address leads to an attachment by a right that only this person's browser has. */
export function isHostedAttachment(address: string): boolean {
  return address.startsWith(`${rootURLForServer('identity')}/mail/`) || address.startsWith('blob:');
}

/** Also without the quotation mark that might end the attribute in which the address stands. */
const encodedName = (name: string) => encodeURIComponent(name).replaceAll("'", '%27');

const filesFolder = () => `${AppEnv.getConfigDirPath()}/files/`;
