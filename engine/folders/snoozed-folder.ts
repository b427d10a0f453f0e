import { imapUtf7 } from '../../app/src/utils/imap-utf7';
import type { ImapSession } from '../connection/imap-session';
import type { Engine } from '../engine';
import type { FolderJSON, FolderRole } from '../model-json';
import { makeFolder, noteIfEmpty } from './make-folder';

const NAME = 'Snoozed';
const CONTAINER = 'Quenby';
/** Where the folder lies in mailboxes that have had one for long. */
const FORMER_CONTAINERS = ['Pellamy', '[Pellamy]'];

/**
 * Finds the folder in which conversations wait that were put off. Where there is none it is shown all
 * the same: the client needs one to move them to, and a mailbox that never has any needs none.
 */
export function giveSnoozedRole(
  roles: Map<string, FolderRole>,
  { account, folders, ids }: Engine,
  namespace: ImapSession['namespace'],
): void {
  const path = snoozedPath(roles, account.containerFolder, namespace);
  const id = ids.folder(path);
  // Deleted by another program: what lay there has to be looked for first.
  const isLost =
    !roles.has(path) && (folders.isOutdated(id) || (folders.state(id)?.uidValidity ?? 0) > 0);
  if (!isLost && !roles.get(path)) roles.set(path, 'snoozed');
}

/** `container`: the folder to have it in, such as "Mail/Quenby"; "" for the usual one. */
export function snoozedPath(
  existing: ReadonlyMap<string, unknown>,
  container: string,
  { prefix, delimiter }: ImapSession['namespace'],
): string {
  const paths = [container, CONTAINER, ...FORMER_CONTAINERS]
    .map(name => name.split('/').filter(level => level.trim() !== ''))
    .filter(levels => levels.length > 0)
    .map(levels => imapUtf7.encode([...levels, NAME].join(delimiter)))
    .map(path => (path.startsWith(prefix) ? path : prefix + path));
  return paths.find(path => existing.has(path)) ?? paths[0];
}

/** Before something is moved there: so far the folder may only have been shown. */
export async function makeSnoozedFolder(engine: Engine, folder: FolderJSON): Promise<void> {
  if (folder.role !== 'snoozed') return;
  await engine.server.use('task', async session => {
    await makeFolder(session, folder.path);
    await noteIfEmpty(session, engine, folder);
  });
}
