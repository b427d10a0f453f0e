import type { ImapSession, ListedFolder } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import type { FolderRole } from '../model-json';
import { rivalsForRoles } from './folder-roles';

/** Even those in daily use hold nothing now and then. */
const OFTEN_EMPTY: readonly FolderRole[] = ['drafts', 'trash'];

/**
 * By path, for a mailbox that is new here: of several folders for one role the one that came to its last message last.
 * Today's programs use that one. Where nobody can tell, the role is left out.
 */
export async function rolesInUse(
  session: ImapSession,
  listed: readonly ListedFolder[],
): Promise<Map<string, FolderRole>> {
  const roles = new Map<string, FolderRole>();
  for (const [role, rivals] of rivalsForRoles(listed)) {
    const arrivals: { readonly path: string; readonly last: Date | undefined }[] = [];
    for (const { path } of rivals) arrivals.push({ path, last: await lastArrival(session, path) });
    const used = arrivals.flatMap(({ path, last }) => (last ? [{ path, last }] : []));
    if (OFTEN_EMPTY.includes(role) && used.length < rivals.length) continue;
    const [newest] = used.sort((a, b) => b.last.getTime() - a.last.getTime());
    if (newest) roles.set(newest.path, role);
  }
  return roles;
}

async function lastArrival(session: ImapSession, path: string): Promise<Date | undefined> {
  try {
    return await session.inFolder(path, open => open.lastArrival());
  } catch (error) {
    if (error instanceof ServerRefusal) return undefined;
    throw error;
  }
}
