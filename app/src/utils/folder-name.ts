import { GMAIL_CONTAINERS } from './gmail-folders';
import { imapUtf7 } from './imap-utf7';

/** Folders below these names are shown without them: the servers' own, and ours, which may lie there. */
const SERVER_CONTAINERS = ['INBOX', ...GMAIL_CONTAINERS];
const OWN_CONTAINERS = ['[Pellamy]', 'Pellamy', 'Quenby'];
/** What servers put between the names of nested folders. */
const DELIMITERS = ['/', '.', '\\'];

/** The name that people see of a folder, and search it by: "Projects" for the server's "INBOX.Projects". */
export function folderName(serverPath: string): string {
  const path = imapUtf7.decode(serverPath);
  if (path === 'INBOX') return 'Inbox';
  return withoutContainer(withoutContainer(path, SERVER_CONTAINERS), OWN_CONTAINERS);
}

function withoutContainer(path: string, containers: readonly string[]): string {
  const container = containers.find(
    name =>
      path.startsWith(name) &&
      path.length > name.length + 1 &&
      DELIMITERS.includes(path.charAt(name.length)),
  );
  return container ? path.slice(container.length + 1) : path;
}
