import { imapUtf7 } from './imap-utf7';

/** Folders that a server keeps below these names are shown without them. */
const CONTAINERS = ['INBOX', '[Gmail]', '[Pellamy]', 'Pellamy', 'Quenby'];
/** What servers put between the names of nested folders. */
const DELIMITERS = ['/', '.', '\\'];

/** The name that people see of a folder, and search it by: "Projects" for the server's "INBOX.Projects". */
export function folderName(serverPath: string): string {
  const path = imapUtf7.decode(serverPath);
  if (path === 'INBOX') return 'Inbox';
  const container = CONTAINERS.find(
    name =>
      path.startsWith(name) &&
      path.length > name.length + 1 &&
      DELIMITERS.includes(path.charAt(name.length)),
  );
  return container ? path.slice(container.length + 1) : path;
}
