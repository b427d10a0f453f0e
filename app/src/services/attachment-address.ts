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

/** Also without the quotation mark that might end the attribute in which the address stands. */
const encodedName = (name: string) => encodeURIComponent(name).replaceAll("'", '%27');

const filesFolder = () => `${AppEnv.getConfigDirPath()}/files/`;
