import { Folder } from '../../app/src/flux/models/folder';
import { imapUtf7 } from '../../app/src/utils/imap-utf7';
import type { ImapSession } from '../connection/imap-session';

/**
 * The client makes up paths from the names that it shows: it leaves out what all folders of a server
 * begin with, and can only guess what parts the levels. Here they become the server's own paths.
 */
export interface KnownPaths {
  readonly namespace: ImapSession['namespace'];
  readonly isThere: (path: string) => boolean;
}

export function pathOfNewFolder(wanted: string, { namespace, isThere }: KnownPaths): string {
  const { prefix, delimiter } = namespace;
  const lastSlash = wanted.lastIndexOf('/');
  if (lastSlash > 0) {
    // A slash may as well belong to the name, unless there is a folder before it.
    const parent = wanted.slice(0, lastSlash).replaceAll('/', delimiter);
    const found = [parent, prefix + parent].find(isThere);
    if (found !== undefined) return found + delimiter + wanted.slice(lastSlash + 1);
  }
  return wanted.startsWith(prefix) ? wanted : prefix + wanted;
}

export function pathOfRenamedFolder(existing: string, wanted: string, known: KnownPaths): string {
  const shown = imapUtf7.encode(new Folder({ path: existing }).displayName);
  const leftOut = existing.endsWith(shown) ? existing.slice(0, -shown.length) : '';
  return pathOfNewFolder(wanted.startsWith(leftOut) ? wanted : leftOut + wanted, known);
}
