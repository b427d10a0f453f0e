import type { ImapSession, ListedFolder } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import type { MailChange } from '../mail/mail-change';
import type { FolderRole } from '../model-json';
import { chosenRoles } from './chosen-roles';
import { assignRoles, missingRoles } from './folder-roles';

const NEW_FOLDER_NAMES = { sent: 'Sent', drafts: 'Drafts', trash: 'Trash' } as const;

/**
 * Brings the rows of folders in line with the server's, and makes the ones nobody can do without.
 * Returns what the server listed, with counts if it gives them in one answer.
 */
export async function refreshFolders(
  session: ImapSession,
  engine: Engine,
): Promise<readonly ListedFolder[]> {
  const chosen = chosenRoles(engine.state);
  let listed = await selectableFolders(session);
  let roles = assignRoles(listed, chosen);
  if (![...roles.values()].includes('inbox')) {
    throw new KeyedError('ErrorInvalidAccount', 'The account has no inbox');
  }
  const missing = missingRoles(roles);
  if (missing.length > 0 && (await makeFolders(session, engine, missing))) {
    listed = await selectableFolders(session);
    roles = assignRoles(listed, chosen);
  }
  engine.store.change('now', change => saveFolders(change, engine, roles));
  return listed;
}

async function selectableFolders(session: ImapSession): Promise<ListedFolder[]> {
  const listed = await session.list(true);
  return listed.filter(({ flags }) => !flags.has('\\Noselect'));
}

/** True when a folder was made. */
async function makeFolders(
  session: ImapSession,
  { log }: Engine,
  roles: readonly (keyof typeof NEW_FOLDER_NAMES)[],
): Promise<boolean> {
  let isMade = false;
  for (const role of roles) {
    try {
      await session.createFolder(session.namespace.prefix + NEW_FOLDER_NAMES[role]);
      isMade = true;
    } catch (error) {
      // The client tells the person when a task needs the folder.
      if (!(error instanceof ServerRefusal)) throw error;
      log.write(`The server does not let us make a folder for ${role}`, error);
    }
  }
  return isMade;
}

function saveFolders(
  change: MailChange,
  engine: Engine,
  roles: ReadonlyMap<string, FolderRole>,
): void {
  const { account, folders, ids } = engine;
  const present = new Set<string>();
  for (const [path, role] of roles) {
    const id = ids.folder(path);
    present.add(id);
    if (folders.get(id)?.role === role) continue;
    folders.save(change, { id, aid: account.id, role, path, __cls: 'Folder' });
  }
  for (const { id } of folders.all()) {
    if (!present.has(id)) removeFolder(change, engine, id);
  }
}

/** The messages may have moved on with the folder's new name: they wait to be found again. */
export function removeFolder(change: MailChange, { folders, places }: Engine, id: string): void {
  for (const place of places.inFolder(id)) places.take(change, place);
  folders.remove(change, id);
}
